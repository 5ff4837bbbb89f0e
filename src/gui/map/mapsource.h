// What the canvas needs of the map that it shows.
#pragma once

#include "core/presentation/mapcontent.h"

#include <memory>
#include <vector>

namespace qv {

class MapSource
{
public:
    virtual ~MapSource() = default;
    virtual std::vector<DrawnObject> Query(const CQvRect& window) const = 0; // by rising key
    virtual std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const = 0;
    virtual std::shared_ptr<const DisplayList> GetDrawing() const = 0; // may be null
    virtual CQvRect GetWholeExtent() const = 0;
    virtual void SetOptions(const MapOptions& options) = 0;
    // Labels are as wide as this says.
    virtual void SetTextMeasure(std::shared_ptr<const TextMeasure>) {}
};

// The open job.
class ContentSource : public MapSource
{
public:
    explicit ContentSource(MapContent& content) : content_(content) {}

    std::vector<DrawnObject> Query(const CQvRect& window) const override { return content_.Query(window); }
    std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const override { return content_.GetList(object); }
    std::shared_ptr<const DisplayList> GetDrawing() const override { return content_.GetDrawing(); }
    CQvRect GetWholeExtent() const override { return content_.GetWholeExtent(); }
    void SetOptions(const MapOptions& options) override { content_.SetOptions(options); }
    void SetTextMeasure(std::shared_ptr<const TextMeasure> measure) override
    {
        content_.SetTextMeasure(std::move(measure));
    }

private:
    MapContent& content_;
};

} // namespace qv
