#include "gui/shell/workplace.h"

#include "gui/shell/dialoghost.h"
#include "qvcontrols/dialogs/modeless.h"

namespace {

CTesseraDoc::Questions WithHost(CTesseraDoc::Questions questions, qv::Workplace& place)
{
    questions.host = [&place](const QString& title) { return place.MakeHost(title); };
    return questions;
}

} // namespace

qv::Workplace::Workplace(CTesseraDoc::Questions questions)
    : document_(WithHost(std::move(questions), *this)), view_(new CTesseraView(&frame_)), binding_(document_, *view_)
{
    frame_.setCentralWidget(view_);
    view_->setFocus(); // its keys work before the first click
}

// Tool windows, and what they ask on the map, end while the map and the job that they work with are still there.
qv::Workplace::~Workplace()
{
    DeleteDialogsOf(frame_);
    view_->Commands().End(ViewModes::All);
}

std::unique_ptr<qv::OperationHost> qv::Workplace::MakeHost(const QString& title)
{
    return std::make_unique<DialogHost>(title, &frame_.Status(), chooseVersions_);
}
