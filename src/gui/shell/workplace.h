// Where every family of windows works: the open job, its map, and the main window with its commands.
#pragma once

#include "gui/map/tesseraview.h"
#include "gui/shell/mainframe.h"
#include "gui/shell/mapbinding.h"
#include "gui/shell/tesseradoc.h"

#include <QObject>

namespace qv {

class Workplace : public QObject
{
    Q_OBJECT

public:
    // `questions.host` is added: operations show their progress in the main window.
    explicit Workplace(CTesseraDoc::Questions questions);
    ~Workplace() override;

    CMainFrame& Frame() { return frame_; }
    CommandTable& Commands() { return frame_.Commands(); }
    CommandCount& Running() { return frame_.Running(); }
    CTesseraDoc& Document() { return document_; }
    const CTesseraDoc& Document() const { return document_; }
    CGDatabase& Database() { return document_.Database(); }
    CTesseraView& View() { return *view_; }
    MapBinding& Map() { return binding_; }

    // For long work: progress, Esc, questions. The title names the work.
    std::unique_ptr<OperationHost> MakeHost(const QString& title);
    // What such work asks when an object was changed here and by the centre.
    using VersionChooser = std::function<bool(VersionMerge& merge, std::size_t decisions)>;
    void SetVersionChooser(VersionChooser choose) { chooseVersions_ = std::move(choose); }

signals:
    // A window shows what the documentation centre says of the job, and wants to know it anew.
    void centreStateWanted(QObject* viewer);
    // What there is to tell beside the job's state; empty: nothing.
    void centreAnswered(const QString& remark);

private:
    CTesseraDoc document_;
    CMainFrame frame_;
    CTesseraView* view_; // in the frame
    MapBinding binding_;
    VersionChooser chooseVersions_;
};

} // namespace qv
