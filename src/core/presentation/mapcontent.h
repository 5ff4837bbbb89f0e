// Everything that the map of one job shows, ready to draw: a display list for each object, made when it is first
// needed, and an index over the drawn extents. Follows the changes of the database.
//
// Belongs to the thread of the windows. The lists that it hands out never change, so workers may draw them.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/drawingcontent.h"
#include "core/presentation/mapoptions.h"
#include "core/presentation/objectpresentation.h"
#include "core/presentation/overview.h"

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace qv {

class MapContent
{
public:
    MapContent(const CGDatabase& database, std::shared_ptr<const TextMeasure> measure);
    ~MapContent();
    MapContent(const MapContent&) = delete;
    MapContent& operator=(const MapContent&) = delete;

    // Given for a part of the map when so much changed that nobody looked where.
    static constexpr CQvRect Everywhere{-1e9, -1e9, 1e9, 1e9};

    // One step of what has to be known before anything is asked, so that the window answers meanwhile. False as long as
    // another one is needed; whoever asks earlier waits for all.
    bool MakeReady() const;

    void SetOptions(const MapOptions& options);
    void SetTextMeasure(std::shared_ptr<const TextMeasure> measure);
    // After a change of the objects; gives the part of the map that looks different now.
    CQvRect Update(const ChangeNotice& notice);
    // The codes are shown in another way: other colours and names, or not at all. Labels that were arranged for this
    // map only stay where they are. Gives the part that looks different now.
    CQvRect UpdateCodes(std::span<const CODESTC* const> codes);
    // After a change of scale, code set, or of what codes and layers are visible.
    void Reset();

    // What lies in the window, by rising key. Missing lists are made on all cores.
    std::vector<DrawnObject> Query(const CQvRect& window) const;
    // One step of it; nothing as long as lists are missing.
    std::optional<std::vector<DrawnObject>> QueryStep(const CQvRect& window) const;
    // The outlines alone, for scales at which labels of this height, in metres, cannot be read. Packs about so many
    // objects at most; nothing as long as others are missing.
    std::optional<Overview> QueryOverview(const CQvRect& window, std::size_t mostNew) const;
    double GetTallestLabel() const;
    // Of everything visible; empty when there is nothing.
    CQvRect GetWholeExtent() const;
    std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const;
    // Valid until the next change.
    const ObjectPresentation& GetPresentation(OBJHANDLE object) const;

    // Labels as the user arranged them for this map only, in each scale for itself; they last until the object changes.
    // Both give the part of the map that looks different now.
    CQvRect SetTemporaryLabels(OBJHANDLE object, std::vector<OBJDESCSTC> labels);
    CQvRect DropTemporaryLabels();
    bool HasTemporaryLabels() const;
    std::map<OBJHANDLE, std::vector<OBJDESCSTC>> GetTemporaryLabels() const;

    // The job's own drawing. Valid until the next change.
    const DrawingContent& GetDrawing() const;
    // Millimetres of paper; no line of the map is wider.
    double GetWidestPen() const;

private:
    struct Content;
    std::unique_ptr<Content> content_;
};

} // namespace qv
