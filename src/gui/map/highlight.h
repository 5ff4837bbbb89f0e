// Shows objects to the user by marks over the map, or dotted when they are very many. They look as before when the
// highlight goes.
#pragma once

#include "gui/map/tesseraview.h"

#include <QPointer>

#include <span>

namespace qv {

class Highlight
{
public:
    Highlight(CTesseraView& view, const CGDatabase& database, std::span<const OBJHANDLE> objects, Colour colour);
    // Edited copies, as they would stand on the map.
    struct Shape
    {
        const MapObject& object;
        Colour colour;
    };
    Highlight(CTesseraView& view, const CGDatabase& database, const std::vector<Shape>& shapes);
    Highlight(CTesseraView& view, const CGDatabase& database, const MapObject& object, Colour colour)
        : Highlight(view, database, {{object, colour}})
    {
    }
    ~Highlight();
    Highlight(const Highlight&) = delete;
    Highlight& operator=(const Highlight&) = delete;

    // Moves the view to the marks, unless some of them can be seen already.
    void BringIntoView(bool always = false);
    // Too many for marks: the map itself shows them as they are now, also after a change.
    bool FollowsChanges() const { return mark_ == 0; }

private:
    void AddMark(const CGDatabase& database, const MapObject& object, Colour colour);

    QPointer<CTesseraView> view_;
    int mark_ = 0;                   // none: the objects are dotted
    std::vector<DisplayItem> marks_; // without their halos
    std::vector<CQvRect> places_;    // of dotted objects
};

// The same for other marks.
void BringIntoView(CTesseraView& view, std::span<const DisplayItem> marks, bool always = false);

// Until the user has looked: a click, Enter or Escape ends it, or the next thing that the user begins.
void ShowObjectsAndWait(CTesseraView& view, const CGDatabase& database, std::span<const OBJHANDLE> objects,
                        Colour colour, const QString& prompt = {});

} // namespace qv
