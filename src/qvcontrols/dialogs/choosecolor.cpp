/*
 * Runs Qt's colour dialog and returns the chosen colour, qv::InheritedColour when the added button
 * was pressed, or nothing; QvChooseColor turns nothing into the initial colour.
 */
#include "qvcontrols/dialogs/choosecolor.h"

#include "qvcontrols/kit/colours.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QColorDialog>
#include <QDialogButtonBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

std::optional<qv::Colour> QvAskForColor(qv::Colour initial, ColourChoice choice, QWidget* parent)
{
    QColorDialog dialog(qv::ParentFor(parent));
    dialog.setObjectName("chooseColour"_L1);
    dialog.setWindowTitle(u"Edycja koloru"_s);
    // The system's own dialog takes no further button.
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    const bool byLayer = initial == qv::InheritedColour;
    // For the inherited colour the dialog keeps its own starting colour.
    if (!byLayer)
        dialog.setCurrentColor(ToQt(initial));

    std::optional<qv::Colour> asLayerChosen;
    if (choice == ColourChoice::OrAsLayer) {
        auto* buttons = dialog.findChild<QDialogButtonBox*>();
        auto* asLayer = buttons->addButton(u"Kolor JAK &WARSTWA"_s, QDialogButtonBox::ActionRole);
        asLayer->setObjectName("asLayer"_L1);
        QObject::connect(asLayer, &QPushButton::clicked, &dialog, [&] {
            asLayerChosen = qv::InheritedColour;
            // Ends the dialog without Accepted, so that the return below takes asLayerChosen,
            // filled just before. A plain cancel goes the same way and finds it empty.
            dialog.reject();
        });
        if (byLayer)
            asLayer->setFocus();
    }
    const qv::NormalCursor normalCursor;
    return dialog.exec() == QDialog::Accepted ? FromQt(dialog.selectedColor()) : asLayerChosen;
}

qv::Colour QvChooseColor(qv::Colour initial, ColourChoice choice, QWidget* parent)
{
    return QvAskForColor(initial, choice, parent).value_or(initial);
}
