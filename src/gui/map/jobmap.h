// Keeps the map view in step with the open job: what it shows, in which scale and with which settings.
#pragma once

#include "gui/map/mapsource.h"

#include <QObject>

#include <optional>

class CTesseraDoc;
class CTesseraView;

namespace qv {

class JobMap : public QObject
{
    Q_OBJECT

public:
    // Both must outlive the map.
    JobMap(CTesseraDoc& document, CTesseraView& view);
    ~JobMap() override;

    // Null while jobs change places.
    const MapContent* Content() const { return content_ ? &*content_ : nullptr; }

private:
    void Close();
    void Open();
    void FollowPresentation();

    CTesseraDoc& document_;
    CTesseraView& view_;
    std::optional<MapContent> content_;
    std::optional<ContentSource> source_;
    std::uint64_t drawingRevision_ = 0;
};

} // namespace qv
