/*
 * Cuts a raster to a rectangle, typed or picked, or to a polygon picked on the map. Both shapes
 * are kept side by side in rectangle_ and area_; the radio button decides which one is drawn by
 * ShowOutline, asked for by Pick and used by Apply. The picks end later than the call that starts
 * them and then redraw the outline. The raster in the database is replaced only after the cut has
 * succeeded.
 */
#include "gui/rasters/cutrasterdlg.h"

#include "core/rasters/rastercut.h"
#include "core/rasters/rasterpicture.h"
#include "gui/rasters/areapick.h"
#include "gui/rasters/rasterlist.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/kit/cursors.h"

#include <QButtonGroup>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

CCutRasterDlg::CCutRasterDlg(qv::Workplace& place, std::size_t raster)
    : MapDialog(place, WindowNumber::CutRaster, "cutRaster", u"Wytnij raster"_s), raster_(raster),
      outline_(place.View()), byArea_(Make<QRadioButton>("byArea", u"&wielobokiem"_s))
{
    const RASTERSTC& cut = qv::RastersOf(Database())[raster];
    // whole_ keeps the full extent as the limit for picked windows, while rectangle_ is changed by
    // the edits and by picking.
    whole_ = rectangle_ = qv::RasterExtent(cut, cut.picture->GetImage().value);

    qv::Form form(this);
    auto* name = Make<QLineEdit>("name");
    name->setText(ToQt(cut.name));
    name->setCursorPosition(0);
    name->setReadOnly(true);
    name->setAccessibleName(u"Raster"_s);
    form.Row(name);
    auto* byRectangle = Make<QRadioButton>("byRectangle", u"&prostokątem"_s);
    byRectangle->setChecked(true);
    // Only this button is tied to a value; the rectangle is simply isArea_ being false.
    Fields().Check(byArea_, isArea_);
    form.Row(byRectangle, byArea_);
    const auto add = [&](const QString& label, const char* edit, double& value) {
        edits_.append(Make<QLineEdit>(edit));
        // The field is bound to a member of rectangle_, so a pick can change that member and
        // reload the edits.
        form.Row(label, Fields().Real(edits_.back(), value));
    };
    add(u"&X min.:"_s, "minX", rectangle_.minX);
    add(u"X &max.:"_s, "maxX", rectangle_.maxX);
    add(u"&Y min.:"_s, "minY", rectangle_.minY);
    add(u"Y m&ax.:"_s, "maxY", rectangle_.maxY);
    auto* pick = Make<QPushButton>("pick", u"Wskaż &graficznie>"_s);
    pick->setAutoDefault(false);
    form.Row(pick);
    form.Buttons({MakeOk(), MakeCancel()});

    connect(pick, &QPushButton::clicked, this, &CCutRasterDlg::Pick);
    connect(byArea_, &QRadioButton::toggled, this, &CCutRasterDlg::UpdateControls);
    ShowOutline();
}

void CCutRasterDlg::UpdateControls()
{
    for (QLineEdit* edit : edits_)
        edit->setEnabled(!byArea_->isChecked());
    ShowOutline();
}

void CCutRasterDlg::ShowOutline()
{
    // Until a polygon has been picked, the rectangle stays on view even with the polygon chosen.
    if (!byArea_->isChecked() || area_.empty())
        return outline_.Show({qv::OutlineOf(rectangle_)});
    QvPoints3 points;
    for (const CQvPoint2& corner : area_)
        points.emplace_back(corner.x, corner.y);
    // The first corner is repeated to close the line; area_ itself stays open.
    points.push_back(points.front());
    outline_.Show({points});
}

void CCutRasterDlg::Pick()
{
    // Nobody can show a part of what is not seen.
    if (!qv::RastersOf(Database())[raster_].shown)
        qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) { rasters[raster_].shown = true; });
    if (!byArea_->isChecked()) {
        PickRectangle();
        return;
    }
    qv::PickArea(Map(), Place().View(), qv::OutlineOf(whole_), std::make_shared<qv::Suspended>(*this),
                 [this](const QvPoints2& area) {
                     area_ = area;
                     ShowOutline();
                 });
}

qv::MapSteps CCutRasterDlg::PickRectangle()
{
    const qv::Suspended hidden(*this);
    const QString prompt = u"Wskaż okno:"_s;
    const auto window = co_await Map().PickWindow(prompt);
    if (!window)
        co_return;
    // Keeps the part of the window that lies on the raster: with x from 50 to 200 on a raster from
    // 100 to 250, x from 100 to 200 is left.
    rectangle_ = {std::max(window->minX, whole_.minX), std::max(window->minY, whole_.minY),
                  std::min(window->maxX, whole_.maxX), std::min(window->maxY, whole_.maxY)};
    Fields().Load();
    ShowOutline();
}

CQvError CCutRasterDlg::Apply()
{
    // PickArea hands over the corners however few, so their number is checked here.
    if (isArea_ && area_.size() < 3)
        return CQvError("Nie wskazano wieloboku!"_pl);
    // Limits typed the wrong way round are accepted: 20 and 5 become 5 and 20.
    if (rectangle_.minX > rectangle_.maxX)
        std::swap(rectangle_.minX, rectangle_.maxX);
    if (rectangle_.minY > rectangle_.maxY)
        std::swap(rectangle_.minY, rectangle_.maxY);
    const CQvWaitCursor wait;
    const RASTERSTC& raster = qv::RastersOf(Database())[raster_];
    auto cut = isArea_ ? qv::CutRaster(raster, area_) : qv::CutRaster(raster, rectangle_);
    if (cut.IsError())
        return cut.error;
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) { rasters[raster_] = std::move(cut.value); });
    return {};
}
