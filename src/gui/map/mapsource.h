// What the canvas needs of the map that it shows.
#pragma once

#include "core/presentation/mapcontent.h"

#include <memory>
#include <optional>
#include <vector>

namespace qv {

class MapSource
{
public:
    virtual ~MapSource() = default;
    // One step of what comes before the first answer; false as long as another one is needed.
    virtual bool MakeReady() const { return true; }
    virtual std::vector<DrawnObject> Query(const CQvRect& window) const = 0; // by rising key
    // One step of it, so that the window answers meanwhile; nothing as long as another step is needed.
    virtual std::optional<std::vector<DrawnObject>> QueryStep(const CQvRect& window) const { return Query(window); }
    // At scales at which the tallest label cannot be read, the overview shows as much as the objects, and sooner. In
    // steps, too.
    virtual double GetTallestLabel() const { return NotSet; } // metres
    virtual std::optional<Overview> QueryOverviewStep(const CQvRect&) const { return Overview(); }
    virtual std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const = 0;
    // What of the job's own drawing lies in the window, the lowest first.
    virtual DrawnElements QueryDrawing(const CQvRect& window) const = 0;
    virtual double GetWidestPen() const = 0; // millimetres of paper
    virtual CQvRect GetWholeExtent() const = 0;
    // Without the job's own drawing.
    virtual CQvRect GetExtentOfObjects() const { return GetWholeExtent(); }
    virtual void SetOptions(const MapOptions& options) = 0;
    // Labels are as wide as this says.
    virtual void SetTextMeasure(std::shared_ptr<const TextMeasure>) {}
};

// The open job.
class ContentSource : public MapSource
{
public:
    explicit ContentSource(MapContent& content) : content_(content) {}

    bool MakeReady() const override { return content_.MakeReady(); }
    std::vector<DrawnObject> Query(const CQvRect& window) const override { return content_.Query(window); }
    std::optional<std::vector<DrawnObject>> QueryStep(const CQvRect& window) const override
    {
        return content_.QueryStep(window);
    }
    double GetTallestLabel() const override { return content_.GetTallestLabel(); }
    std::optional<Overview> QueryOverviewStep(const CQvRect& window) const override
    {
        constexpr std::size_t mostNew = 100'000; // a tenth of a second
        return content_.QueryOverview(window, mostNew);
    }
    std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const override { return content_.GetList(object); }
    DrawnElements QueryDrawing(const CQvRect& window) const override { return content_.GetDrawing().Query(window); }
    double GetWidestPen() const override { return content_.GetWidestPen(); }
    CQvRect GetExtentOfObjects() const override { return content_.GetWholeExtent(); }
    CQvRect GetWholeExtent() const override
    {
        CQvRect whole = content_.GetWholeExtent();
        whole.Include(content_.GetDrawing().GetExtent());
        return whole;
    }
    void SetOptions(const MapOptions& options) override { content_.SetOptions(options); }
    void SetTextMeasure(std::shared_ptr<const TextMeasure> measure) override
    {
        content_.SetTextMeasure(std::move(measure));
    }

private:
    MapContent& content_;
};

} // namespace qv
