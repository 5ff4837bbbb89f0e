#include "core/exchange/jobfiles.h"

#include "core/coretext.h"
#include "core/editing/reasoncounts.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/fileformats.h"
#include "core/exchange/jobcompanions.h"
#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/pqf/jobheader.h"
#include "core/exchange/readinglog.h"
#include "core/exchange/registersearch.h"
#include "core/exchange/writecheck.h"
#include "core/exchange/writeselection.h"
#include "core/operationhost.h"
#include "core/reports/filehead.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/fileset.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <fstream>
#include <limits>

namespace {

CQvError UnknownFormat(const std::filesystem::path& path)
{
    return CQvError("Wybrany format pliku nie jest obsługiwany:\n"_pl + qv::TextFromPath(path)).SetErrFileAndLine();
}

// Coordinates from an instrument or a spreadsheet are read by another command, and nothing on the way here says so.
CQvError NotImported(const std::filesystem::path& path)
{
    constexpr std::string_view listExtensions[] = {".txt", ".csv", ".xyz", ".pkt", ".dat"};
    const std::string extension = path.extension().string();
    CQvError error = UnknownFormat(path);
    if (std::ranges::any_of(listExtensions, [&](std::string_view one) { return qv::EqualNoCase(extension, one); }))
        error = CQvError(error.GetMessage() +
                         "\n\nWykaz współrzędnych wczytuje polecenie Wprowadzanie > Pomiar tachimetryczny, "
                         "format Numer X Y H."_pl)
                    .SetErrFileAndLine();
    return error;
}

// "Praca.pqf.bak" cannot take the name of the job beside it.
CQvError NotOpened(const std::filesystem::path& path)
{
    if (!qv::EqualNoCase(path.extension().string(), ".bak"))
        return UnknownFormat(path);
    const std::filesystem::path job = path.stem();
    std::filesystem::path renamed = job.stem();
    renamed += " poprzednia";
    renamed += job.extension();
    return CQvError("To jest kopia sprzed ostatniego zapisu:\n"_pl + qv::TextFromPath(path) +
                    "\nAby ją otworzyć, zmień jej nazwę, na przykład na „"_pl + qv::TextFromPath(renamed) + "”."_pl)
        .SetErrFileAndLine();
}

// Every reading ends here, so that what it noted reaches the user however it went.
void CloseLog(qv::ReadingLog& log, std::string_view outcome, const std::filesystem::path& dataFile, int officeIndex,
              qv::ReadingReport& report, qv::OperationHost& host)
{
    if (log.IsEmpty())
        return;
    log.Add(outcome);
    // It may tell of every object of a county.
    std::string text;
    qv::RunAside(
        [&] {
            report.log = log.Write(dataFile, qv::ReleaseLine(officeIndex));
            text = log.Text();
        },
        [&] { return host.Progress(100); });
    host.Log(text);
    if (!report.log.empty())
        host.OfferLog(report.log);
}

std::string CountsText(const qv::ReadingReport& report)
{
    if (report.CountRefused() > 0 || report.lostOriginals > 0)
        return qv::Format("Wczytano %i z %i obiektów."_pl, report.loaded, report.found);
    return qv::FormatInserts(qv::CoreText(1316), report.loaded, report.found);
}

// The register that lies beside the open job goes with it to another folder.
bool TakesRegisterAlong(const std::filesystem::path& target, const qv::SaveOptions& options)
{
    if (!options.codeRegister || !qv::FindFileFormat(target).takesRegister || options.currentFile.empty())
        return false;
    const std::filesystem::path registerFile = options.codeRegister->GetRegisterFile();
    return qv::LiesBeside(registerFile, options.currentFile) && !qv::LiesBeside(registerFile, target);
}

bool HasOtherJobsBeside(const std::filesystem::path& target)
{
    std::error_code unreadable;
    for (std::filesystem::directory_iterator entry(target.parent_path(), unreadable), end; !unreadable && entry != end;
         entry.increment(unreadable))
        if (qv::FindFileFormat(entry->path()).takesRegister && entry->path().filename() != target.filename())
            return true;
    return false;
}

// Replacing the register of other jobs needs the user's consent, and so does bringing them one.
CQvError AskAboutRegister(const std::filesystem::path& target, const CGCodeRegister& codeRegister,
                          qv::OperationHost& host)
{
    if (codeRegister.HasCopyIn(target.parent_path()))
        return {};
    const bool replaces = codeRegister.WouldReplaceFiles(target.parent_path());
    if (!replaces && !HasOtherJobsBeside(target))
        return {};
    const std::string question =
        replaces ? qv::FormatInserts(qv::CoreText(1335), qv::TextFromPath(target))
                 : qv::Format("Obok pliku '%s' zostanie zapisany zestaw kodów tej roboty.\n"
                              "Inne roboty z tego katalogu otworzą się z nim, a nie ze swoimi zestawami. Zapisać?"_pl,
                              qv::TextFromPath(target));
    return host.Ask(question, qv::Choices::YesNo, qv::Answer::No) == qv::Answer::Yes ? CQvError() : qv::StoppedByUser();
}

// A job is opened with the register beside it, whatever it names itself.
CQvError AskAboutOtherRegister(const std::filesystem::path& target, const qv::SaveOptions& options,
                               qv::OperationHost& host)
{
    if (!options.codeRegister || options.selection || !qv::FindFileFormat(target).takesRegister ||
        target == options.currentFile || !qv::HasOtherRegisterBeside(options.codeRegister->GetRegisterFile(), target))
        return {};
    const std::string question = qv::Format("W katalogu pliku '%s' leży inny zestaw kodów.\n"
                                            "Robota otworzy się z nim, a nie z obecnym zestawem. Zapisać mimo to?"_pl,
                                            qv::TextFromPath(target));
    return host.Ask(question, qv::Choices::YesNo, qv::Answer::No) == qv::Answer::Yes ? CQvError() : qv::StoppedByUser();
}

// Whenever the program ends, the job finds one whole register beside it: the one that lay there, as long as the job is
// not there itself, and its own from then on.
CQvError WriteWithRegister(const std::filesystem::path& target, const qv::SaveOptions& options,
                           const std::function<CQvError()>& write)
{
    qv::FileSet copies(target.parent_path(), target);
    CQvError error = options.codeRegister->PrepareCopies(copies);
    if (CQvError failed = write(); failed.IsError())
        return failed;
    if (!error.IsError())
        error = copies.Commit();
    if (error.IsError()) // the job is safe, and names the register where it lies now
        return CQvError::Warning("Robotę zapisano, ale bez kopii zestawu kodów w nowym katalogu.\n"_pl +
                                     error.GetMessage(),
                                 error.GetExplanation());
    if (!options.selection)
        options.codeRegister->AdoptCopies(target.parent_path());
    return {};
}

CQvError TakeViewAlong(const std::filesystem::path& target, const qv::SaveOptions& options)
{
    const CQvError error = qv::TakeCompanionsAlong(options.currentFile, target);
    return error.IsError() ? CQvError::Warning("Robotę zapisano, ale bez jej widoczności i kolorów obiektów.\n"_pl +
                                                   error.GetMessage(),
                                               error.GetExplanation())
                           : CQvError();
}

// The log names all of them.
std::string FirstLines(const std::vector<std::string>& lines)
{
    constexpr std::size_t mostLines = 5; // a taller box would hide its button below the screen
    std::string text;
    for (std::size_t i = 0; i < std::min(lines.size(), mostLines); ++i)
        text += '\n' + lines[i];
    return lines.size() > mostLines ? text + qv::Format("\ni inne: %i"_pl, lines.size() - mostLines) : text;
}

std::string UnknownData(const qv::ReadingReport& report)
{
    return "Dane, których zestaw kodów nie zna, są niewidoczne, ale pozostają przy obiektach, "
           "także w plikach dla ODGiK. Pokaże je zestaw, który je zna."_pl +
           FirstLines(report.unknown);
}

// What the user is told at the end: success only when nothing is missing, else the commonest reasons with their
// numbers.
CQvError ClosingMessage(const qv::ReadingReport& report)
{
    const std::string unknown = report.unknown.empty() ? std::string() : "\n\n" + UnknownData(report);
    if (!report.closing.empty())
        return CQvError(report.closing + unknown, {}, 0);
    const std::size_t refused = report.CountRefused();
    std::string text = CountsText(report);
    if (report.alreadyThere > 0)
        text +=
            qv::Format("\nObiekty, które są już w robocie w tej samej lub nowszej wersji: %i."_pl, report.alreadyThere);
    if (!report.olderWork.empty())
        text += "\n\nPominięte zmiany, starsze niż wersje obiektów w robocie:"_pl + FirstLines(report.olderWork);
    if (report.toCheck > 0)
        text += qv::Format("\n\nObiekty do sprawdzenia, opisane w pliku logu: %i."_pl, report.toCheck);
    if (refused > 0)
        text += "\n\nPominięte obiekty:"_pl + qv::ReasonLines(report.refusals);
    if (report.lostOriginals > 0)
        text +=
            qv::Format("\n\nObiekty, których zmian nie można cofnąć, bo ich wersje pierwotne są w pliku błędne: %i."_pl,
                       report.lostOriginals);
    if (!report.leftOut.empty())
        text += "\n" + FirstLines(report.leftOut);
    text += unknown;
    if (!report.fileFault.empty())
        text += "\n\nPlik może być niekompletny: "_pl + report.fileFault;
    return refused > 0 || !report.olderWork.empty() || report.lostOriginals > 0 || !report.leftOut.empty() ||
                   !report.fileFault.empty()
               ? CQvError::Warning(text)
               : CQvError(text, {}, 0);
}

} // namespace

qv::OpenedJob qv::OpenJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                              const CodeSetChooser& chooseCodeSet, OperationHost& host)
{
    const FileFormat& format = FindFileFormat(path);
    if (!format.open)
        return {nullptr, nullptr, false, NotOpened(path), {}};
    FinishFileSets(path.parent_path()); // the job may wait for its register
    ReadingLog log;
    bool isSetChosen = false;
    const CodeSetChooser choose = [&](const CodeSetWish& wish) {
        isSetChosen = true;
        return chooseCodeSet ? chooseCodeSet(wish) : std::nullopt;
    };
    OpenedJob job = format.open(path, settings, choose, host, log);
    if (job.database && !job.complete && !job.error.IsError())
        job.error = CQvError(job.report.CountRefused() > 0 ? "Nie wczytano wszystkich obiektów z pliku."_pl
                                                           : "Plik jest niekompletny."_pl,
                             ClosingMessage(job.report).GetMessage())
                        .SetErrFileAndLine();
    else if (job.database && !job.complete && !job.report.unknown.empty())
        job.error.AddError2Explanation(CQvError(UnknownData(job.report)));
    else if (job.complete && (format.format == JobFormat::Batch || !job.report.fileFault.empty() ||
                              // With the set that it had yesterday his own job would say so every morning.
                              (!job.report.unknown.empty() && (isSetChosen || format.format != JobFormat::Job))))
        host.ShowMessage(ClosingMessage(job.report));
    CloseLog(log, job.database ? CountsText(job.report) : job.error.GetMessage(), path,
             job.codeRegister ? job.codeRegister->GetOffice() : 0, job.report, host);
    job.error = NotRead(path, std::move(job.error));
    return job;
}

std::function<qv::Result<qv::FilePieces>()>
qv::PrepareJobFile(const CGDatabase& database, const std::filesystem::path& path, std::function<std::string()> note)
{
    return PrepareJob(database, path, std::move(note));
}

std::string qv::ReadJobFileNote(const std::filesystem::path& path)
{
    std::string head(std::numeric_limits<std::int16_t>::max(), '\0'); // no longer one is possible
    std::ifstream file(path, std::ios::binary);
    file.read(head.data(), static_cast<std::streamsize>(head.size()));
    head.resize(static_cast<std::size_t>(file.gcount()));
    return ReadJobHeader(head).value.note;
}

CQvError qv::SaveJobFile(CGDatabase& database, const std::filesystem::path& path, const SaveOptions& given,
                         OperationHost& host)
{
    const FileFormat& format = FindFileFormat(path);
    if (!format.write)
        return UnknownFormat(path);
    SaveOptions options = given;
    std::vector<OBJHANDLE> selection;
    if (given.selection) {
        const SelectionGrowth growth{given.withRelatedObjects, given.withVertexPoints || format.holdsWholeJob};
        if (!RunAside([&] { selection = ExtendWriteSelection(database, *given.selection, growth); },
                      [&host] { return host.Progress(0); }))
            return StoppedByUser();
        options.selection = selection;
    }
    if (options.checksObjects && !format.holdsRelations)
        if (CQvError refused = AskAboutRelations(database, options.selection, host); refused.IsError())
            return refused;
    if (options.checksObjects)
        if (CQvError refused = AskAboutFaults(database, options.selection, host); refused.IsError())
            return refused;
    const bool takesRegister = TakesRegisterAlong(path, options);
    if (CQvError refused = takesRegister ? AskAboutRegister(path, *options.codeRegister, host)
                                         : AskAboutOtherRegister(path, options, host);
        refused.IsError())
        return refused;
    if (given.selection && !given.isForCentre && format.format == JobFormat::Export) {
        selection = WithOriginalVersions(database, std::move(selection));
        options.selection = selection;
    }
    const auto write = [&] {
        const auto [count, error] = format.write(database, path, options, host);
        if (options.written)
            *options.written = count;
        return error.IsError() ? NotSaved(path, error) : CQvError();
    };
    CQvError saved = takesRegister ? WriteWithRegister(path, options, write) : write();
    if (!saved.IsError() && options.codeRegister && format.takesRegister)
        if (const CQvError incomplete = TakeViewAlong(path, options); incomplete.IsWarning())
            saved.Merge(incomplete);
    return saved;
}

qv::Result<qv::ReadingReport> qv::ImportFile(CGDatabase& database, const std::filesystem::path& path,
                                             OperationHost& host)
{
    const FileFormat& format = FindFileFormat(path);
    if (format.format == JobFormat::Job)
        return CQvError("Funkcja wprowadzania wsadowego\nnie obsługuje formatu PQF."_pl).SetErrFileAndLine();
    if (!format.import)
        return NotImported(path);
    ReadingLog log;
    Result<ReadingReport> outcome = format.import(database, path, host, log);
    const CQvError& error = outcome.error;
    // Of a batch file only what needs the user is told here; its numbers are for the status bar.
    const CQvError closing = error.IsError() ? CQvError() : ClosingMessage(outcome.value);
    if (!error.IsError() && (format.format != JobFormat::Batch || closing.IsWarning() || outcome.value.toCheck > 0))
        host.ShowMessage(closing);
    CloseLog(log,
             error.IsError() ? Format("%s\nBłąd importu (%i). Nie wczytano żadnych obiektów."_pl, error.GetMessage(),
                                      error.GetCode())
                             : CountsText(outcome.value),
             path, database.GetRegister().GetOffice(), outcome.value, host);
    outcome.error = NotRead(path, std::move(outcome.error));
    return outcome;
}
