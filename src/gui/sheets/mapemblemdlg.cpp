/*
 * Names the sheet or unit that holds a point, from two coordinate fields into a read-only one.
 * PickPlaces writes each picked point into the fields, and their change signal runs ShowName, so
 * picked and typed places take the same path. The kind given at construction decides which naming
 * rule ShowName asks for.
 */
#include "gui/sheets/mapemblemdlg.h"

#include "gui/sheets/placefields.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

using namespace Qt::StringLiterals;

CMapEmblemDlg::CMapEmblemDlg(qv::Workplace& place, Kind kind)
    : MapDialog(place, WindowNumber::MapEmblem, kind == Kind::MapSheet ? "mapSheetName" : "segregationUnit",
                kind == Kind::MapSheet ? u"Godło sekcji mapy"_s : u"Jednostka segregująca"_s),
      kind_(kind)
{
    qv::Form form(this);
    x_ = Make<QLineEdit>("x");
    y_ = Make<QLineEdit>("y");
    name_ = Make<QLineEdit>("name");
    name_->setReadOnly(true);
    form.Row(u"&X [m]:"_s, x_);
    form.Row(u"&Y [m]:"_s, y_);
    form.Row(kind == Kind::MapSheet ? u"Godło sekcji mapy:"_s : u"Jednostka segregująca:"_s, name_);
    auto* close = MakeCancel(u"OK"_s);
    form.Buttons({close});
    for (QLineEdit* field : {x_, y_}) {
        qv::TakeNumber(field);
        // textChanged also fires on setText, which is how picks reach ShowName. A pick runs it for
        // x and again for y; the second run sees both new values.
        connect(field, &QLineEdit::textChanged, this, &CMapEmblemDlg::ShowName);
    }
    // Waits for the event loop, so that picking starts after the constructor has finished.
    QTimer::singleShot(0, this, [this] { PickPlaces(); });
}

// The window stays open beside the map and closes with the last pick.
qv::MapSteps CMapEmblemDlg::PickPlaces()
{
    const qv::MapAsker map = Map();
    const int decimals = Document().GetSettings().coordinateDecimals;
    for (;;) {
        const auto picked = co_await map.PickPlace({.prompt = u"Wskaż punkt:"_s});
        if (!picked)
            break;
        x_->setText(ToQt(qv::FormatFixed(picked->place.x, decimals)));
        y_->setText(ToQt(qv::FormatFixed(picked->place.y, decimals)));
    }
    reject();
}

void CMapEmblemDlg::ShowName()
{
    const CQvPoint2 point = qv::ReadPlace(x_, y_);
    // Cleared first, so a half-typed number or a place without a sheet leaves no stale name.
    name_->clear();
    if (point.IsNull())
        return;
    const JobData& job = Database().GetJob();
    const auto name = kind_ == Kind::MapSheet
                          ? job.ucs.MapName(point, static_cast<CQvBaseScale::QvScales>(job.mapScale))
                          : job.ucs.MapNameJS(point);
    if (!name.IsError())
        name_->setText(ToQt(name.value));
}
