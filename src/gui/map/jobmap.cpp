/*
 * Follows the document's signals. Before a job is replaced the view is emptied; afterwards new
 * content is built from the database and given to the view, together with the settings, scale and
 * position. Between the two, changes of objects redraw only the part they touch, unless the
 * drawing changed as well.
 */
#include "gui/map/jobmap.h"

#include "gui/map/tesseraview.h"
#include "gui/shell/tesseradoc.h"

namespace qv {

JobMap::JobMap(CTesseraDoc& document, CTesseraView& view) : document_(document), view_(view)
{
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, &JobMap::Close);
    connect(&document, &CTesseraDoc::jobReplaced, this, &JobMap::Open);
    connect(&document, &CTesseraDoc::presentationChanged, this, &JobMap::FollowPresentation);
    connect(&document, &CTesseraDoc::settingsChanged, this,
            [this] { view_.SetDocumentSettings(document_.GetSettings()); });
    connect(&document, &CTesseraDoc::objectsChanged, this, [this](const ChangeNotice& notice) {
        if (!content_)
            return;
        const Extent part = content_->Update(notice);
        const std::uint64_t revision = document_.Database().Drawing().Revision();
        if (revision == drawingRevision_)
            view_.Refresh(part);
        else
            view_.Refresh(); // the drawing of the job may lie anywhere
        // Kept for the next notice, so that one change of the drawing costs one full redraw and
        // not one at each later notice.
        drawingRevision_ = revision;
    });
    Open();
}

JobMap::~JobMap()
{
    Close();
}

void JobMap::Close()
{
    view_.Commands().End(ViewModes::All);
    view_.RemoveMarks();
    // The view was given a plain pointer, so it lets go first; then the source goes before the
    // content it was made from.
    view_.SetSource(nullptr);
    source_.reset();
    content_.reset();
}

void JobMap::Open()
{
    const JobData& job = document_.Database().GetJob();
    content_.emplace(document_.Database(), view_.GetTextMeasure());
    source_.emplace(*content_);
    drawingRevision_ = document_.Database().Drawing().Revision();
    view_.SetDocumentSettings(document_.GetSettings());
    view_.SetMapScale(static_cast<CQvBaseScale::QvScales>(job.mapScale));
    view_.SetSource(&*source_);
    // The origin and zoom count only when the view has no name; otherwise the name is handed over
    // as the text of the view.
    if (job.view.name.empty())
        view_.SetView({job.view.originX, job.view.originY, job.view.zoom});
    else
        view_.SetViewParamsText(job.view.name);
}

void JobMap::FollowPresentation()
{
    if (!content_)
        return;
    content_->Reset();
    view_.SetMapScale(static_cast<CQvBaseScale::QvScales>(document_.Database().GetJob().mapScale));
}

} // namespace qv
