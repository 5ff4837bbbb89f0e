// What the object selection dialog asks of the map: objects to add or to take out, and the region.
#include "core/database/objectset.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/map/selection.h"
#include "gui/picks/mapasker.h"
#include "gui/picks/selectsingleobjdlg.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QApplication>
#include <QCheckBox>

#include <map>
#include <set>

using namespace Qt::StringLiterals;

// Turns clicks on the map into changes of the dialog's entries and region. For picking, the dialog
// hides, pushes a command on the view's stack and shows itself again from that command's end
// handler. A click on objects goes through Pick, which searches the map, and on to AddPicked or
// RemovePicked, which change entries_ and pass the result to the map and the list. Clicks for the
// region gather in region_, with regionMarks_ showing them until the command ends.
void CSelectObjsDlg::PickObjects(bool adds)
{
    const QString prompt = adds ? u"Wskaż obiekty:"_s : u"Usuń obiekty ze wskazania:"_s;
    hide();
    view_->TakeKeyboard();
    const qv::PickWay& way = view_->GetPickWays().objects;
    view_->Commands().Push({.mode = *way,
                            .prompt = prompt,
                            .owner = {this, [=, this](const qv::ViewClick& click) { TakeClick(click, adds, prompt); },
                                      [this] {
                                          // The chooser does not block the map, so picking can end
                                          // while it is still open. Left open, its answer would
                                          // change the entries after the dialog is back.
                                          if (chooser_)
                                              chooser_->reject();
                                          show();
                                      }},
                            .way = way});
}

void CSelectObjsDlg::TakeClick(const qv::ViewClick& click, bool adds, const QString& prompt)
{
    // Captures by value, because the chooser calls it after TakeClick has returned.
    const auto take = [=, this](const std::vector<OBJHANDLE>& found) {
        if (adds)
            AddPicked(found);
        // Adding tells how many objects were hit, removing how many were really in the entries. Of
        // three objects hit, two of them already picked, adding reports 3 and removing 2.
        const std::size_t count = adds ? found.size() : RemovePicked(found);
        const QString told =
            found.empty() ? u"Puste wskazanie!"_s : (adds ? u"Wskazano %1."_s : u"Usunięto %1."_s).arg(count);
        view_->Commands().SetPrompt(this, told + u' ' + prompt);
    };
    // Clicks are ignored while one object is still to be named, so a second chooser never opens
    // over the first.
    if (chooser_)
        return;
    const bool single = view_->Commands().Top()->mode == qv::ViewMode::PickObject;
    const std::vector<OBJHANDLE> found = Pick(click.window, single);
    // An empty hit still goes on to take, which puts the message into the prompt.
    if (found.empty())
        QApplication::beep();
    // The rights are checked here just for a lone object under a click. With several, the chooser
    // gets the rights instead, and what a window catches goes on to take unchecked.
    if (single && found.size() == 1)
        if (const CQvError refused = document_.Database().CheckObjectRights(
                *document_.Database().GetObjectByHandle(found.front()), choice_.limits.rights);
            refused.IsError()) {
            DisplayError(refused);
            return;
        }
    if (single && found.size() > 1)
        chooser_ = qv::OpenModeless<CGSelectSingleObjDlg>(
            nullptr, document_, *view_, found, choice_.limits.rights, [take](OBJHANDLE one) { take({one}); },
            view_->window());
    else
        take(found);
}

std::vector<OBJHANDLE> CSelectObjsDlg::Pick(const CQvRect& window, bool single) const
{
    AreaSelection selection;
    selection.window = window;
    selection.single = single;
    selection.codeTypes = qv::AllButVertices;
    selection.codes = pickCodes_.empty() ? offer_.codes : pickCodes_;
    selection.withRemoved = offer_.withRemoved;
    return qv::SelectInRect(*view_->GetSource(), document_.Database(), view_->GetStyle(), selection);
}

// Keeps one picked entry per code table and no object twice among them. With A held in the entry
// of table T, adding {A, B, C}, where B is of T and C of another table, appends B to that entry,
// makes a new entry for C and passes both rows on as selected. The handles must exist in the
// database, as the objects are dereferenced.
void CSelectObjsDlg::AddPicked(const std::vector<OBJHANDLE>& objects)
{
    qv::ObjectSet known;
    std::map<const TABLESTC*, std::size_t> rows;
    for (std::size_t row = 0; row < entries_.size(); ++row)
        if (entries_[row].isPicked) {
            known.Insert(entries_[row].picked);
            rows[entries_[row].query.table] = row;
        }
    std::set<std::size_t> touched;
    for (const OBJHANDLE object : objects) {
        // Insert answers false for an object already held, which also drops repeats within the
        // given list.
        if (!known.Insert(object))
            continue;
        const TABLESTC* table = document_.Database().GetObjectByHandle(object)->code->table;
        // Either finds the row of this table or books the index that the next push_back will fill,
        // so the new entry must be added before the row is used.
        const auto [row, isNew] = rows.try_emplace(table, entries_.size());
        if (isNew)
            entries_.push_back({.query = {.table = table}, .isPicked = true});
        entries_[row->second].picked.push_back(object);
        touched.insert(row->second);
    }
    // With nothing new, the list and its selection stay as they are.
    if (touched.empty())
        return;
    ShowPicked();
    EntriesChanged({touched.begin(), touched.end()});
}

std::size_t CSelectObjsDlg::RemovePicked(const std::vector<OBJHANDLE>& objects)
{
    const qv::ObjectSet removed(objects);
    std::size_t count = 0;
    for (Entry& entry : entries_)
        count += std::erase_if(entry.picked, [&](OBJHANDLE object) { return removed.Contains(object); });
    // The test of isPicked matters: a filter has no picked objects either, and must stay.
    std::erase_if(entries_, [](const Entry& entry) { return entry.isPicked && entry.picked.empty(); });
    ShowPicked();
    // Erasing may have shifted the rows, so no earlier row number is passed on.
    EntriesChanged({});
    return count;
}

void CSelectObjsDlg::ShowPicked()
{
    std::vector<OBJHANDLE> picked;
    for (const Entry& entry : entries_)
        picked.insert(picked.end(), entry.picked.begin(), entry.picked.end());
    view_->SetSelected(std::move(picked));
}

void CSelectObjsDlg::PickRegion()
{
    hide();
    view_->TakeKeyboard();
    ShowRegion();
    // The earlier region lasts until the first click, so ending without one keeps it. The flag is
    // shared with the click handler, which needs it after this method has returned.
    auto isNew = std::make_shared<bool>(true);
    view_->Commands().Push({.mode = view_->GetPointMode(),
                            .prompt = u"Wskaż obszar:"_s,
                            .owner = {this,
                                      [this, isNew](const qv::ViewClick& click) {
                                          if (std::exchange(*isNew, false))
                                              region_.clear();
                                          region_.emplace_back(click.position);
                                          ShowRegion();
                                          view_->Commands().ChangeTop(view_->GetPointMode(), click.position);
                                      },
                                      [this] {
                                          // Also runs when nothing was clicked; the box then ends
                                          // up ticked if an earlier region is still there.
                                          regionMarks_.Clear();
                                          inRegion_->setChecked(!region_.empty());
                                          ShowCriteria();
                                          SetModified();
                                          show();
                                      }}});
}

void CSelectObjsDlg::ShowRegion()
{
    constexpr double width = 3, haloWidth = 7; // pixels
    const qv::Colour colour = document_.GetSettings().markColour;
    if (region_.empty())
        return regionMarks_.Clear();
    if (region_.size() == 1)
        return regionMarks_.Show({qv::MapMarks::Point(region_.front(), colour)});
    // Repeats the first corner to close the line: A, B, C is drawn as A, B, C, A, while region_
    // itself stays open.
    QvPoints3 outline = region_;
    outline.push_back(region_.front());
    // The halo comes first so that the coloured line lies on it, leaving (7 - 3) / 2 = 2 pixels of
    // halo on either side.
    regionMarks_.Show(
        {qv::MapMarks::Line(outline, qv::HaloOf(colour), haloWidth), qv::MapMarks::Line(outline, colour, width)});
}
