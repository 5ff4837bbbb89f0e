/*
 * Keeps the text of a calculation window in a file beside the job's automatic copies. A signal of
 * the document runs Keep, which asks the window for its text and writes it behind a note on the
 * job. After an accident TakeLeft finds that file, skips the note and adopts the file, so that
 * later writing and dropping act on it. The place, the job's stamp and the text last written
 * decide whether Keep has to write.
 */
#include "gui/shell/typedwork.h"

#include "gui/shell/tesseradoc.h"
#include "qvcommon/files/linereader.h"

#include <algorithm>
#include <fstream>

using namespace Qt::StringLiterals;

namespace {

// The text stands behind the note.
std::string ReadNote(const std::filesystem::path& copy)
{
    // Up to 8192 bytes are read; gcount then cuts the string to what a shorter file gave, or to
    // nothing when it did not open.
    constexpr std::size_t enough = 1 << 13;
    std::string note(enough, '\0');
    std::ifstream file(copy, std::ios::binary);
    file.read(note.data(), static_cast<std::streamsize>(note.size()));
    note.resize(static_cast<std::size_t>(file.gcount()));
    return note;
}

const qv::TypedKind& KindOf(Command window)
{
    // The result of the search is not checked: a window without an entry in TypedKinds must not
    // come here.
    return *std::ranges::find(qv::TypedKinds(), window, &qv::TypedKind::window);
}

} // namespace

std::span<const qv::TypedKind> qv::TypedKinds()
{
    // Static, since each TypedWork holds a reference to its entry.
    static const TypedKind kinds[] = {
        {Command::NetworkAdjustment, {"sw", ReadNote}, u"Ścisłe wyrównanie poziomej sieci geodezyjnej"_s},
        {Command::Traverses, {"cp", ReadNote}, u"Ciągi poligonowe"_s},
        {Command::FreeIntersection, {"wd", ReadNote}, u"Wcięcie dowolne"_s},
        {Command::FieldBook, {"pt", ReadNote}, u"Pomiar tachimetryczny"_s},
    };
    return kinds;
}

qv::TypedWork::TypedWork(CTesseraDoc& document, Command window, std::function<std::string()> write)
    : document_(document), kind_(KindOf(window)), write_(std::move(write)), saver_(kind_.copies)
{
    connect(&document, &CTesseraDoc::aboutToSecure, this, &TypedWork::Keep);
}

std::optional<std::string> qv::TypedWork::TakeLeft()
{
    const auto left = FindLeftCopy(document_.GetPath(), document_.AutoSavePlace(), kind_.copies);
    HeldFile held = left ? HeldFile(left->file) : HeldFile();
    std::string text;
    if (!held || ReadWholeFile(left->file, text).IsError())
        return std::nullopt;
    LineReader lines(text);
    std::string_view line;
    for (std::size_t i = 0; i < CopyOrigin::NoteLines; ++i)
        lines.Next(line);
    place_ = document_.AutoSavePlace();
    saver_.Adopt({left->file, std::move(held)});
    return text.substr(lines.Position());
}

void qv::TypedWork::Keep()
{
    const std::string text = write_();
    const std::filesystem::path place = document_.AutoSavePlace();
    if (text.empty() || place != place_)
        Drop(); // the job has another name now
    const FileStamp job = StampOf(document_.GetPath());
    // The same text is written again after the job's file has changed, because the note carries
    // the file's stamp.
    if (text.empty() || (text == kept_ && job == jobState_))
        return;
    CQvError error;
    const FilePieces bytes{CopyOrigin::Now(document_.GetPath(), job).ToNote(), text};
    saver_.Write([&bytes] { return Result(bytes); }, place, [&error](const CQvError& written) { error = written; });
    saver_.Wait(); // it is short, and the program may end at once
    place_ = place;
    jobState_ = job;
    if (error.IsError())
        emit document_.autoSaveFailed(error);
    else
        kept_ = text;
}

void qv::TypedWork::Drop()
{
    saver_.DropCopy();
    kept_.clear();
}
