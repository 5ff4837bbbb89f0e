// Ties the map view to the open job: shows its objects, follows their changes, and keeps the view with the job.
#pragma once

#include "core/presentation/mapcontent.h"
#include "gui/map/jobrasters.h"
#include "gui/map/mapsource.h"
#include "gui/map/snapping.h"
#include "gui/map/tesseraview.h"
#include "gui/shell/tesseradoc.h"

#include <QObject>

#include <memory>

class MapBinding : public QObject
{
    Q_OBJECT

public:
    MapBinding(CTesseraDoc& document, CTesseraView& view);
    ~MapBinding() override;

    // Of the open job, as it is now.
    qv::ShownMap Shown() const;

    // Labels arranged for this map only.
    void SetTemporaryLabels(OBJHANDLE object, std::vector<OBJDESCSTC> labels);
    void DropTemporaryLabels();

private:
    void ShowJob();
    void LeaveJob();
    void KeepView();

    CTesseraDoc& document_;
    CTesseraView& view_;
    std::unique_ptr<qv::MapContent> content_;
    std::unique_ptr<qv::MapSource> source_; // stands on the content
    qv::JobRasters rasters_;
};
