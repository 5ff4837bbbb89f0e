/*
 * Edits the primary and secondary place of one tie point in two columns of number fields. The
 * fields work on a copy, which Apply writes back once both places are filled in. The point is held
 * by reference, so it must outlive the dialog.
 */
#include "gui/rasters/tiepointdlg.h"

#include "qvcommon/text/codepage.h"

#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

CSecondCoordinateDlg::CSecondCoordinateDlg(qv::TiePoint& point, int decimals, int heightDecimals, QWidget* parent)
    : CGDialog(214, "tiePoint", u"Punkty pierwotne i wtórne"_s, parent), point_(point), edited_(point)
{
    qv::Form form(this);
    QList<qv::Form> parts = form.Columns(2);
    const auto add = [&](qv::Form& frame, const QString& label, const char* name, double& value, int places) {
        // An empty field stands for qv::NotSet, so a missing coordinate is not mistaken for zero.
        frame.Row(label, Fields().Real(Make<QLineEdit>(name), value, {.decimals = places, .empty = qv::NotSet}));
    };
    qv::Form primary = parts[0].Group(u"Punkt pierwotny"_s);
    add(primary, u"&Xp:"_s, "xp", edited_.primary.x, decimals);
    add(primary, u"&Yp:"_s, "yp", edited_.primary.y, decimals);
    add(primary, u"&Hp:"_s, "hp", edited_.primary.z, heightDecimals);
    qv::Form secondary = parts[1].Group(u"Punkt wtórny"_s);
    add(secondary, u"X&w:"_s, "xw", edited_.secondary.x, decimals);
    add(secondary, u"Yw:"_s, "yw", edited_.secondary.y, decimals);
    add(secondary, u"Hw:"_s, "hw", edited_.secondary.z, heightDecimals);
    form.Buttons({MakeOk(), MakeCancel()});
}

CQvError CSecondCoordinateDlg::Apply()
{
    // Tested before the copy, so a refusal leaves the caller's point as it was.
    if (edited_.primary.IsNull() || edited_.secondary.IsNull())
        return CQvError("Nie uzupełniono danych!"_pl);
    point_ = edited_;
    return {};
}
