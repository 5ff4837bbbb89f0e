// An object was changed here and by the centre, too: the surveyor decides what of both versions stays.
#pragma once

#include "core/editing/versionmerge.h"
#include "gui/picks/mapsteps.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/workplace.h"

#include <functional>

class CMergeAttributeList;
class CMergeRelationList;
class QRadioButton;

class CMergeObjectDlg : public CGDialog
{
    Q_OBJECT

public:
    // The choices go into `merge` at once; only its result is stored, and by the caller. `decisions` were made for
    // other objects of the same update.
    CMergeObjectDlg(qv::Workplace& place, qv::VersionMerge& merge, std::size_t decisions = 0);

    void reject() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    enum class Shown
    {
        Current,
        Received,
        Both
    };

    void AddVersions(qv::Form& form);
    void AddGeometry(qv::Form& form);
    void AddLists(qv::Form& form);
    std::pair<QRadioButton*, QRadioButton*> MakeChoice(const char* name, const QString& current,
                                                       const QString& received, qv::Version chosen, bool isFree,
                                                       std::function<void(qv::Version)> take);
    qv::MapSteps ShowGeometry(Shown shown);
    void ShowResult();
    void RefreshResult(); // when it is shown
    void ChoiceMade();

    qv::Workplace& place_;
    qv::VersionMerge& merge_;
    const std::size_t decisions_;
    std::pair<QRadioButton*, QRadioButton*> geometry_{};
    CMergeAttributeList* attributes_ = nullptr;
    CMergeRelationList* relations_ = nullptr;
};

namespace qv {

// The dialog opens whenever an update meets an object that the surveyor has changed.
void RegisterVersionMerge(Workplace& place);

} // namespace qv
