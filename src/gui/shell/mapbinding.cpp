#include "gui/shell/mapbinding.h"

#include "core/presentation/objectdrawing.h"
#include "qvcontrols/kit/busy.h"

MapBinding::MapBinding(CTesseraDoc& document, CTesseraView& view) : document_(document), view_(view), rasters_(view)
{
    // Nobody may get objects of another job.
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, [this] { view_.Commands().End(qv::ViewModes::All); });
    connect(&document, &CTesseraDoc::jobLeft, this, &MapBinding::LeaveJob);
    connect(&document, &CTesseraDoc::jobReplaced, this, &MapBinding::ShowJob);
    connect(&document, &CTesseraDoc::aboutToSave, this, &MapBinding::KeepView);
    connect(&document, &CTesseraDoc::objectsChanged, this, [this](const ChangeNotice& notice) {
        if (const CQvRect changed = content_->Update(notice); !changed.IsEmpty())
            view_.Refresh(changed);
        rasters_.Show(document_.Database().GetJob().rasters); // undoing may bring others back
    });
    connect(&document, &CTesseraDoc::drawingChanged, this, [this](const std::vector<JobDrawing::Element>& elements) {
        const CQvRect changed = elements.empty()
                                    ? qv::MapContent::Everywhere
                                    : qv::ExtentOfElements(document_.Database(), elements, *view_.GetTextMeasure());
        if (!changed.IsEmpty())
            view_.Refresh(changed);
    });
    connect(&document, &CTesseraDoc::presentationChanged, this, [this] {
        content_->Reset();
        view_.SetMapScale(static_cast<CQvBaseScale::QvScales>(document_.Database().GetJob().mapScale));
        view_.Refresh();
    });
    connect(&document, &CTesseraDoc::codesLookDifferent, this, [this](const std::vector<const CODESTC*>& codes) {
        if (const CQvRect changed = content_->UpdateCodes(codes); !changed.IsEmpty())
            view_.Refresh(changed);
    });
    connect(&document, &CTesseraDoc::settingsChanged, this,
            [this] { view_.SetDocumentSettings(document_.GetSettings()); });
    connect(&view, &CTesseraView::documentSettingsChanged, &document, &CTesseraDoc::SetSettings);
    view_.SetDocumentSettings(document_.GetSettings());
    view_.SetSnapping([this](qv::ViewMode mode, const qv::ViewClick& click) { return qv::Snap(Shown(), mode, click); });
    ShowJob();
}

MapBinding::~MapBinding()
{
    LeaveJob();
}

void MapBinding::ShowJob()
{
    const JobData& job = document_.Database().GetJob();
    content_ = std::make_unique<qv::MapContent>(document_.Database(), view_.GetTextMeasure());
    if (!content_->MakeReady()) {
        qv::Busy busy; // a county takes some steps
        while (!content_->MakeReady())
            (void)busy.KeepGoing();
    }
    source_ = std::make_unique<qv::ContentSource>(*content_);
    view_.SetMapScale(static_cast<CQvBaseScale::QvScales>(job.mapScale));
    view_.SetSource(source_.get());
    rasters_.Show(job.rasters);
    // Exchange files tell the view as a text.
    if (job.view.name.empty())
        view_.SetView({job.view.originY, job.view.originX, job.view.zoom});
    else
        view_.SetViewParamsText(job.view.name);
}

qv::ShownMap MapBinding::Shown() const
{
    return {document_.Database(), *content_, *source_, view_.GetStyle()};
}

void MapBinding::SetTemporaryLabels(OBJHANDLE object, std::vector<OBJDESCSTC> labels)
{
    view_.Refresh(content_->SetTemporaryLabels(object, std::move(labels)));
}

void MapBinding::DropTemporaryLabels()
{
    view_.Refresh(content_->DropTemporaryLabels());
}

void MapBinding::LeaveJob()
{
    rasters_.Show({});
    view_.SetSource(nullptr);
    source_.reset();
    content_.reset();
}

void MapBinding::KeepView()
{
    const VIEW_RECORD& view = view_.GetView();
    document_.Database().KeepView({view_.GetViewParamsText(), view.bottomX, view.leftY, view.scale});
}
