// The base of tool windows that work with the open job and ask things on its map. Such a window closes with the job;
// its questions, and what it shows on the map, end with it.
#pragma once

#include "gui/map/highlight.h"
#include "gui/picks/mapasker.h"
#include "gui/shell/gdialog.h"

#include <optional>
#include <span>

struct CellEdit;

class MapDialog : public CGDialog
{
    Q_OBJECT

public:
    MapDialog(qv::Workplace& place, WindowNumber number, const char* name, const QString& title,
              QWidget* parent = nullptr);

    void setVisible(bool visible) override;
    void reject() override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

protected:
    // Something was typed that would be lost with the window. Cells of its lists count by themselves.
    void Entered() { ++entered_; }
    bool HasEntered() const { return entered_ > 0; }
    // A file, a report or the job has what was entered until now, or the user has removed it.
    void NothingToLose() { entered_ = 0; }
    // Asks the user when the window, or the whole program, is about to close over more than a minute's work. False
    // keeps it open. A window that knows better what would be lost has an answer of its own.
    virtual bool MayDropWork();

    qv::Workplace& Place() const { return place_; }
    CTesseraDoc& Document() const { return place_.Document(); }
    CGDatabase& Database() const { return place_.Database(); }
    // For steps; hide the window with qv::Suspended where it would be in the way.
    qv::MapAsker Map() { return {place_, this}; }

    // Until the next call, or until the window goes; nothing shows nothing.
    void ShowOnMap(std::span<const OBJHANDLE> objects, bool bringIntoView = true);
    void ShowEdited(const MapObject& object); // in its place, also before it is stored

private:
    void CountCell(const CellEdit& edit);

    qv::Workplace& place_;
    std::optional<qv::Highlight> shown_;
    int entered_ = 0;
    bool isOver_ = false; // while it is only hidden, its work still counts
};
