// Tells the user which of many objects could not be changed, and why.
#pragma once

#include "core/editing/objectchanges.h"
#include "core/editing/reasoncounts.h"
#include "gui/shell/gquestion.h"
#include "qvcontrols/dialogs/messagebox.h"

namespace qv {

// Shows each refusal until the user ticks that there were enough. Cancel among the buttons stops the change.
RefusalTold ShowRefusals(std::vector<QvBoxButton> buttons = {QvButton::Ok});

// Says nothing until the end.
RefusalTold Collect(ReasonCounts& reasons);

// Asks whether a changed object may share its number with another one. The answer may hold for all that follow.
class NumberQuestion
{
public:
    explicit NumberQuestion(const CGDatabase& database, QWidget* parent = nullptr);
    // An error when the user refuses it.
    CQvError Ask(const MapObject& changed);
    bool IsStopped() const { return answer_ == CGQuestion::Answer::Abort; }

private:
    const CGDatabase& database_;
    QWidget* parent_;
    CGQuestion::Answer answer_ = CGQuestion::Answer::Ignore;
    bool forAll_ = false;
};

// Changes any number of objects. When it takes long, its progress shows, and the user may stop it: then all stay as
// they were.
std::vector<OBJHANDLE> ChangeWithProgress(const QString& title, CGDatabase& database,
                                          const std::vector<OBJHANDLE>& objects, const ObjectChange& change,
                                          const RefusalTold& refused, QWidget* parent = nullptr);

} // namespace qv
