#include "qvcontrols/dialogs/qvdialog.h"

#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QWhatsThis>

#include <span>

namespace {

constexpr std::string_view placementSection = "Okna";

} // namespace

CQvDialog::CQvDialog(const char* name, const QString& title, QWidget* parent) : QDialog(qv::ParentFor(parent))
{
    setObjectName(QLatin1StringView(name));
    setWindowTitle(title);
}

CQvDialog::~CQvDialog()
{
    if (isVisible())
        KeepPlacement();
}

int CQvDialog::exec()
{
    const qv::NormalCursor normalCursor;
    return QDialog::exec();
}

void CQvDialog::setVisible(bool visible)
{
    if (visible && !isVisible()) {
        const auto placement = qv::Settings().GetBytes(placementSection, FromQt(objectName()));
        if (placement)
            restoreGeometry(QByteArray(reinterpret_cast<const char*>(placement->data()), qsizetype(placement->size())));
    } else if (!visible && isVisible()) {
        KeepPlacement();
    }
    QDialog::setVisible(visible);
}

void CQvDialog::KeepPlacement() const
{
    const QByteArray placement = saveGeometry();
    qv::Settings().SetBytes(placementSection, FromQt(objectName()), std::as_bytes(std::span(placement)));
}

void CQvDialog::accept()
{
    if (!fields_.Store())
        return;
    if (const CQvError error = Apply(); error.IsError()) {
        DisplayError(error, {.parent = this});
        return;
    }
    QDialog::accept();
}

QPushButton* CQvDialog::MakeOk(const QString& text)
{
    auto* button = Make<QPushButton>("ok", text);
    button->setDefault(true);
    connect(button, &QPushButton::clicked, this, &CQvDialog::accept);
    return button;
}

QPushButton* CQvDialog::MakeCancel(const QString& text)
{
    auto* button = Make<QPushButton>("cancel", text);
    connect(button, &QPushButton::clicked, this, &CQvDialog::reject);
    return button;
}

bool CQvDialog::event(QEvent* event)
{
    if (event->type() == QEvent::EnterWhatsThisMode) {
        QWhatsThis::leaveWhatsThisMode();
        OpenHelp();
        return true;
    }
    return QDialog::event(event);
}

void CQvDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F1)
        OpenHelp();
    else
        QDialog::keyPressEvent(event);
}

void CQvDialog::OpenHelp() const
{
    if (const auto& open = qv::Program().openHelp)
        open(helpPage_);
}
