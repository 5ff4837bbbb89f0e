// Writes chosen objects into a file of any kind that the program knows.
#pragma once

#include "core/exchange/jobfiles.h"
#include "gui/picks/mapdialog.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;

class CSaveSelectedDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CSaveSelectedDlg(qv::Workplace& place);

    void SetObjects(std::vector<OBJHANDLE> objects);

protected:
    CQvError Apply() override;

private:
    void ChooseObjects();
    void ChooseFile();
    void PathChanged();
    CQvError CheckTarget(const std::filesystem::path& target) const;

    std::vector<OBJHANDLE> objects_;
    std::filesystem::path replaced_; // the user has agreed to it already
    qv::PointColumns columns_;       // of a point list
    bool withVertexPoints_ = true;
    bool withRelated_ = true;

    QLabel* count_;
    QPushButton* choose_;
    QLineEdit* path_;
    QCheckBox* vertexPoints_;
};

namespace qv {

void RegisterObjectExport(Workplace& place);

} // namespace qv
