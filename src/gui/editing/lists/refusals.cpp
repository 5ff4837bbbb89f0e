/*
 * Decides what happens when single objects in a mass change are refused. The two makers of
 * RefusalTold return a function that gets each refusal and answers whether the work goes on, and
 * ChangeWithProgress passes such a function to ChangeObjects together with a progress window.
 */
#include "gui/editing/lists/refusals.h"

#include "core/checks/duplicates.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/progress/workwindow.h"

using namespace Qt::StringLiterals;

qv::RefusalTold qv::ShowRefusals(std::vector<QvBoxButton> buttons)
{
    // The tick lives inside the returned function, hence mutable: the dialog writes to it through
    // the pointer, and later refusals then answer true without a dialog.
    return [buttons = std::move(buttons), isQuiet = false](const CQvError& refusal) mutable {
        const QvBoxOptions options{.icon = QvIcon::Warning,
                                   .buttons = buttons,
                                   .defaultButton = QvButton::Ok,
                                   .checked = &isQuiet,
                                   .checkText = u"Nie wyświetlaj błędów"_s};
        return isQuiet || DisplayError(refusal, options) != QvButton::Cancel;
    };
}

qv::RefusalTold qv::Collect(ReasonCounts& reasons)
{
    // Holds a reference, so reasons must outlive the returned function.
    return [&reasons](const CQvError& refusal) {
        reasons.Add(refusal.GetMessage());
        return true;
    };
}

qv::NumberQuestion::NumberQuestion(const CGDatabase& database, QWidget* parent) : database_(database), parent_(parent)
{
}

CQvError qv::NumberQuestion::Ask(const MapObject& changed)
{
    const auto [kinds, twice] = CheckObjectDuplicates(database_, changed, {}, database_.GetLiveObject(changed.handle));
    // Other kinds of duplicates pass without a question.
    if (!kinds.Has(Duplicate::Number))
        return {};
    // After an answer for all, answer_ stays as it is and decides for every later object whose
    // number is taken.
    if (!forAll_)
        answer_ = CGQuestion::Ask(CQvError::Warning(twice.GetMessage()), forAll_, parent_);
    return answer_ == CGQuestion::Answer::Ignore ? CQvError() : twice;
}

std::vector<OBJHANDLE> qv::ChangeWithProgress(const QString& title, CGDatabase& database,
                                              const std::vector<OBJHANDLE>& objects, const ObjectChange& change,
                                              const RefusalTold& refused, QWidget* parent)
{
    WorkWindow window(title, parent);
    window.BeginStep(title);
    return ChangeObjects(database, objects, change, refused,
                         [&window](double percent) { return window.Progress(percent); });
}
