// Keeps what was typed into a window for an hour and no file holds yet. It is written whenever the job gets its
// automatic copy, goes with the window, and comes back when the program was ended by accident.
#pragma once

#include "gui/shell/autosaver.h"
#include "gui/shell/commands.h"

#include <QObject>

#include <functional>
#include <optional>
#include <span>
#include <string>

class CTesseraDoc;

namespace qv {

struct TypedKind
{
    Command window; // opens it
    CopyKind copies;
    QString name;
};
std::span<const TypedKind> TypedKinds();

class TypedWork : public QObject
{
public:
    // `write` gives everything as one text; an empty one when nothing would be lost.
    TypedWork(CTesseraDoc& document, Command window, std::function<std::string()> write);

    // What an ended program left of this window's work on the open job.
    std::optional<std::string> TakeLeft();
    // The user closed the window.
    void Drop();

private:
    void Keep();

    CTesseraDoc& document_;
    const TypedKind& kind_;
    std::function<std::string()> write_;
    AutoSaver saver_;
    std::filesystem::path place_;
    FileStamp jobState_; // by which the job is known when it gets another name
    std::string kept_;
};

} // namespace qv
