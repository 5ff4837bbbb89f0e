/*
 * Holds the widgets and rules for choosing one map sheet, by a place or by its name. A derived
 * window calls MakeChoice and MakeScale first, as the other methods use the widgets made there.
 * Coordinates, typed or picked, lead to ShowName, which writes the sheet's name; a new scale leads
 * to ScaleChosen, which finds a matching sheet. ChosenSheet checks the input at the end and gives
 * the name or an error.
 */
#include "gui/sheets/sheetchoicedlg.h"

#include "core/methods/sheetframe.h"
#include "gui/sheets/placefields.h"
#include "gui/shell/ucslists.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"

#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

qv::Form SheetChoiceDlg::MakeChoice(qv::Form& form, const QString& title, const QString& whole)
{
    qv::Form choice = form.Group(title);
    byPlace_ = Make<QRadioButton>("byPlace", u"Wg &współrzędnych"_s);
    byName_ = Make<QRadioButton>("byName", u"Wg &godła"_s);
    whole_ = Make<QRadioButton>("whole", whole);
    x_ = Make<QLineEdit>("x");
    y_ = Make<QLineEdit>("y");
    pick_ = Make<QPushButton>("pick", u"W&skaż>"_s);
    name_ = Make<QLineEdit>("name");
    choice.Row(byPlace_, byName_, whole_);
    choice.Row(u"&X [m]:"_s, x_);
    choice.Row(u"&Y [m]:"_s, y_, pick_);
    choice.Row(u"Godło:"_s, name_);
    for (QRadioButton* way : {byPlace_, byName_, whole_})
        connect(way, &QRadioButton::toggled, this, [this] { Follow(); });
    for (QLineEdit* field : {x_, y_}) {
        qv::TakeNumber(field);
        // textEdited fires for typing but not for setText, so SetPlace has to call ShowName
        // itself.
        connect(field, &QLineEdit::textEdited, this, &SheetChoiceDlg::ShowName);
    }
    connect(pick_, &QPushButton::clicked, this, [this] { Pick(); });
    return choice;
}

void SheetChoiceDlg::MakeScale(qv::Form& form)
{
    scale_ = Make<CQvComboBox>("scale");
    qv::FillScaleCombo(*scale_, Database().GetJob().ucs, Database().GetJob().mapScale);
    // The system has no sheets in the scale of the map.
    if (scale_->currentIndex() < 0)
        scale_->setCurrentIndex(0);
    form.Row(u"S&kala mapy:"_s, scale_);
    // Connected after the list is filled and preset, so that doing so does not run ScaleChosen.
    connect(scale_, &QComboBox::currentIndexChanged, this, &SheetChoiceDlg::ScaleChosen);
}

void SheetChoiceDlg::Follow()
{
    x_->setEnabled(byPlace_->isChecked());
    y_->setEnabled(byPlace_->isChecked());
    pick_->setEnabled(byPlace_->isChecked());
    name_->setEnabled(byName_->isChecked());
}

CQvBaseScale::QvScales SheetChoiceDlg::Scale() const
{
    return static_cast<CQvBaseScale::QvScales>(scale_->currentData().toInt());
}

void SheetChoiceDlg::ShowName()
{
    // Goes first, so the name never outlives the place it was found for.
    name_->clear();
    const CQvPoint2 place = qv::ReadPlace(x_, y_);
    if (place.IsNull())
        return;
    if (const auto name = Database().GetJob().ucs.MapName(place, Scale()); !name.IsError())
        name_->setText(ToQt(name.value));
}

// A sheet keeps its place, so the first one of the new scale in it is meant.
void SheetChoiceDlg::ScaleChosen()
{
    // A typed name has left the place behind.
    if (!byName_->isChecked() && !qv::ReadPlace(x_, y_).IsNull()) {
        ShowName();
        return;
    }
    const CQvUcs& ucs = Database().GetJob().ucs;
    // Without a usable place, or with a typed name, the old sheet's extent stands in for the
    // place. A name that has no extent is left as it is.
    const CQvRect before = qv::GetSheetExtent(ucs, FromQt(name_->text()));
    if (before.IsEmpty())
        return;
    // One unit inside the north-west corner, since the corner itself also touches neighbouring
    // sheets. An extent of x 5000 to 5500 and y 2000 to 2800 gives the point 5499, 2001.
    if (const auto name = ucs.MapName(CQvPoint2{before.maxX - 1, before.minY + 1}, Scale()); !name.IsError())
        name_->setText(ToQt(name.value));
}

void SheetChoiceDlg::SetPlace(const CQvPoint2& place)
{
    x_->setText(ToQt(qv::FormatFixed(place.x, 2)));
    y_->setText(ToQt(qv::FormatFixed(place.y, 2)));
    // Called once both fields are set, so the name is not sought for a new x with an old y.
    ShowName();
}

qv::MapSteps SheetChoiceDlg::Pick()
{
    const qv::Suspended hidden(*this);
    // A cancelled pick leaves the fields and the name untouched.
    if (const auto picked = co_await Map().PickPlace({.prompt = u"Wskaż punkt:"_s}))
        SetPlace(picked->place);
}

// Anything but byPlace_ is treated as a name, so a caller has to deal with its other ways, such as
// the whole map, beforehand. By place, the name is worked out anew from the coordinates rather
// than read from name_.
qv::Result<std::string> SheetChoiceDlg::ChosenSheet()
{
    const CQvUcs& ucs = Database().GetJob().ucs;
    if (byPlace_->isChecked()) {
        const CQvPoint2 place = qv::ReadPlace(x_, y_);
        if (place.IsNull()) {
            qv::LeadTo(x_->text().isEmpty() ? x_ : y_);
            return CQvError("Nie uzupełniono danych!"_pl);
        }
        auto name = ucs.MapName(place, Scale());
        if (!name.IsError())
            return std::move(name.value);
        qv::LeadTo(x_);
        return CQvError("Punkt poza układem współrzędnych!"_pl);
    }
    std::string name = FromQt(name_->text().trimmed());
    // A name must fit the chosen scale and also have an extent in the coordinate system; passing
    // one test is not enough.
    if (!name.empty() && ucs.MapNameCtrl(name, Scale()) && !qv::GetSheetExtent(ucs, name).IsEmpty())
        return name;
    qv::LeadTo(name_);
    return CQvError(name.empty() ? "Nie uzupełniono danych!"_pl : "Błędne godło sekcji mapy!"_pl);
}
