/*
 * Reads and writes the head of a job's text file, which is made of sections in brackets and ends
 * where the objects begin. ParseSortaHeader sorts the lines into a SortaHeader, checks the
 * required options and hands on the text of the objects unread; TakeCentreData and TakePlace then
 * carry options into a job. MakeSortaHeader goes the other way, from a database to text. Both
 * directions run through the same Transfer templates, with OptionTaker to read and OptionWriter to
 * write.
 */
#include "core/exchange/sorta/header.h"

#include "core/coretext.h"
#include "core/database/decisions.h"
#include "core/database/gdatabase.h"
#include "core/database/handedindrawing.h"
#include "core/database/scalenames.h"
#include "core/exchange/registersearch.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "core/register/programtitle.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

constexpr std::size_t longestAddressText = 127;

constexpr std::string_view optionsSection = "OPCJE";
constexpr std::string_view configurationsSection = "KONFIGURACJE";
constexpr std::string_view addressesSection = "SŁOWNIK ULIC"_pl;
constexpr std::string_view rightsSection = "KLASY";
constexpr std::string_view deletedSection = "SKASOWANE";
constexpr std::string_view identifiersSection = "IDENTYFIKATORY_OB";
constexpr std::string_view decisionsSection = "ROZSTRZYGNIĘCIA"_pl;          // others pass over it
constexpr std::string_view handedInSection = "PRZEKAZANA_REDAKCJA";          // likewise
constexpr std::string_view changedSinceSection = "ZMIENIONE_PO_PRZEKAZANIU"; // likewise
constexpr std::string_view objectsSection = "OBIEKTY";

// --- The options that become data of the job, in the order of the file. One list serves both directions.

template <typename Stream, typename Job>
void TransferCentreData(Stream& stream, Job& job)
{
    stream.Text(qv::SortaKey::JobNumber, job.jobIdentifier);
    // The last argument stands for a missing key: a file without it gives -1, and a stage of -1 is
    // not written.
    stream.Number("EtapKERG", job.stage, -1);
    stream.Number("StanKERG", job.state, 0);
    stream.Time("DataEksportu", job.lastExport);
    stream.Time("DataAktualizacji", job.lastUpdate);
    stream.Time("DataZłożenia"_pl, job.lastSubmission);
    stream.Text("ZnakWodny", job.printStamp);
    stream.Text(qv::SortaKey::ServiceAddress, job.serviceAddress);
    stream.Number(qv::SortaKey::MaterialCode, job.materialCode, 0);
}

template <typename Stream, typename Job>
void TransferPlace(Stream& stream, Job& job)
{
    // Written even when empty, but an empty value changes nothing in the job on reading.
    stream.TextOrNone("Widok", job.view.name);
    stream.TextOrNone("JednostkaEw", job.cadastralUnit);
    stream.TextOrNone("Obręb"_pl, job.cadastralPrecinct);
    stream.TextOrNone("ArkuszEw", job.cadastralSheet);
}

// Fills members of a job from a parsed header, which it only refers to and which must outlive it.
// The methods differ in what a missing key does: the texts keep their old value, numbers and times
// are overwritten.
class OptionTaker
{
public:
    explicit OptionTaker(const qv::SortaHeader& header) : header_(header) {}

    void Text(std::string_view key, std::string& value) const
    {
        // A key that is there with an empty value clears the text, unlike in TextOrNone.
        if (const auto* option = header_.Find(key))
            value = option->value;
    }
    void TextOrNone(std::string_view key, std::string& value) const
    {
        if (const std::string_view given = header_.Value(key); !given.empty())
            value = given;
    }
    void Number(std::string_view key, int& value, int absent) const { value = header_.Number(key, absent); }
    void Time(std::string_view key, CQvDateTime& value) const { value = CQvDateTime(header_.Value(key)); }

private:
    const qv::SortaHeader& header_;
};

// The counterpart of OptionTaker, with the same method names, so that the templates above accept
// either. It appends lines of key and value to a text that the caller owns.
class OptionWriter
{
public:
    explicit OptionWriter(std::string& text) : text_(text) {}

    void Text(std::string_view key, std::string_view value)
    {
        if (!value.empty())
            TextOrNone(key, value);
    }
    // The key stands in every file.
    void TextOrNone(std::string_view key, std::string_view value)
    {
        text_.append(key) += '=';
        // Line breaks in the value become spaces; otherwise the remainder would be read as a line
        // of its own, perhaps as a section.
        qv::AppendOnLine(text_, value);
        text_ += '\n';
    }
    void Number(std::string_view key, int value, int absent)
    {
        if (value != absent)
            Text(key, std::to_string(value));
    }
    void Time(std::string_view key, const CQvDateTime& value) { Text(key, value.ToText()); }

private:
    std::string& text_;
};

// --- Reading

class HeaderParser
{
public:
    // Moves header_ out at the end, so a parser serves for one text only.
    qv::Result<qv::SortaHeader> Parse(std::string_view text);

private:
    void Open(std::string_view section, std::size_t line);
    void TakeLine(std::string_view line, std::size_t number);
    void TakeAddress(std::string_view key, std::string_view value);
    void TakeChangedPart(std::string_view identifier, std::string_view part);

    qv::SortaHeader header_;
    std::string_view section_;
    // texts_ refers to this pool, which is why it is declared first.
    qv::TextPool noTexts_; // quoted fields need none
    qv::PoolCache texts_{noTexts_};
};

void HeaderParser::Open(std::string_view section, std::size_t line)
{
    // An unknown section leaves section_ empty, and TakeLine then drops its lines. Otherwise
    // section_ becomes one of the constants, not the spelling of the file, so that plain
    // comparison is enough afterwards.
    section_ = {};
    for (const std::string_view known :
         {optionsSection, configurationsSection, addressesSection, rightsSection, deletedSection, identifiersSection,
          decisionsSection, handedInSection, changedSinceSection, objectsSection})
        if (qv::EqualNoCase(section, known))
            section_ = known;
    if (section_ == optionsSection)
        header_.optionsLine = line;
    // Set by the heading alone, so a section that is there but empty can be told from a missing
    // one.
    header_.hasAddresses |= section_ == addressesSection;
    header_.hasRightsLines |= section_ == rightsSection;
}

// The lines depend on their order: M begins a city, and each U adds a street to the latest one.
// Other keys are passed over.
void HeaderParser::TakeAddress(std::string_view key, std::string_view value)
{
    const bool isCity = qv::EqualNoCase(key, "M");
    if (!isCity && !qv::EqualNoCase(key, "U"))
        return;
    qv::FieldReader fields(value, texts_);
    const auto next = [&fields] { return fields.NextQuoted().substr(0, longestAddressText); };
    std::string name = next();
    // The second field of a city line is read after its name. A street that comes before any city
    // goes into a city without a name.
    if (isCity)
        header_.addresses.push_back({std::move(name), next(), {}});
    else
        (header_.addresses.empty() ? header_.addresses.emplace_back() : header_.addresses.back())
            .streets.push_back(std::move(name));
}

// An object without a part is as it was handed in.
void HeaderParser::TakeChangedPart(std::string_view identifier, std::string_view part)
{
    // The entry is made even when no part is given, so the object is known as changed with an
    // empty set.
    std::set<std::string>& parts = header_.changedSince[std::string(identifier)];
    if (!part.empty())
        parts.emplace(part);
}

void HeaderParser::TakeLine(std::string_view line, std::size_t number)
{
    // Cut at the first equals sign: a=b=c has the value b=c. A line without one is all key, with
    // an empty value.
    const std::size_t equals = line.find('=');
    const std::string_view key = line.substr(0, equals);
    const std::string_view value = equals == line.npos ? std::string_view() : line.substr(equals + 1);
    // Repeated keys are all kept, each with its line number for error messages; Find chooses among
    // them.
    if (section_ == optionsSection)
        header_.options.push_back({key, value, number});
    else if (section_ == configurationsSection)
        header_.configurations.push_back(line);
    else if (section_ == addressesSection)
        TakeAddress(key, value);
    else if (section_ == rightsSection)
        header_.rightsLines.emplace_back(line);
    else if (section_ == deletedSection && qv::EqualNoCase(key, "I"))
        header_.deleted.push_back(value.substr(0, qv::LongestIdentifier));
    else if (section_ == identifiersSection)
        header_.objectsOfSource.insert(line.substr(0, qv::LongestIdentifier));
    else if (section_ == decisionsSection)
        header_.decisions.emplace(line);
    else if (section_ == handedInSection)
        header_.drawingsHandedIn.emplace(line);
    else if (section_ == changedSinceSection)
        TakeChangedPart(key, value);
}

qv::Result<qv::SortaHeader> HeaderParser::Parse(std::string_view text)
{
    bool hasContent = false;
    qv::LineReader lines(text);
    for (std::string_view line; lines.Next(line);) {
        // Only the end is trimmed, so a semicolon or bracket counts just when it is the first
        // character of the line.
        line = qv::TrimRight(line, " ");
        if (line.empty() || line.front() == ';')
            continue;
        hasContent = true;
        // What follows the closing bracket is ignored. A line with an opening bracket alone is
        // taken as content of the current section.
        if (const std::size_t end = line.find(']'); line.front() == '[' && end != line.npos)
            Open(line.substr(1, end - 1), lines.LineNumber());
        else
            TakeLine(line, lines.LineNumber());
        // Must come right after the heading is opened, since the position of the reader then marks
        // the start of the objects.
        if (section_ == objectsSection)
            break;
    }
    header_.objects = text.substr(std::min(lines.Position(), text.size()));
    header_.objectsLine = lines.LineNumber() + 1;
    // A text of nothing but blank lines and comments is no error: it gives a header without
    // options, so callers cannot count on the required keys in that case.
    if (!hasContent)
        return std::move(header_);
    // 0 means that the section was never opened.
    if (header_.optionsLine == 0)
        return qv::HeaderError("Brak sekcji [OPCJE] w pliku.");
    // The loop ran to the end of the text without meeting the objects.
    if (section_ != objectsSection)
        return qv::HeaderError("Brak sekcji [OBIEKTY] w pliku.");
    // Only the presence of the key is tested here; an empty value passes.
    for (const auto& [key, message] : {std::pair(qv::SortaKey::Version, "Brak wersji pliku w sekcji [OPCJE]."),
                                       {qv::SortaKey::System, "Brak systemu pliku w sekcji [OPCJE]."},
                                       {qv::SortaKey::Ucs, "Brak układu współrzędnych w sekcji [OPCJE]."_pl}})
        if (!header_.Find(key))
            return qv::HeaderError(message, header_.optionsLine);
    // Not null, as the loop above has just found this key.
    const auto* version = header_.Find(qv::SortaKey::Version);
    if (!version->value.starts_with("1.0"))
        return qv::HeaderError("Błędna wersja formatu pliku."_pl, version->line);
    // The scale may be missing, but one that is given must be a known one.
    if (const auto* scale = header_.Find(qv::SortaKey::Scale); scale && ScaleBitFromText(scale->value) == 0)
        return qv::HeaderError("Błędna skala pliku w sekcji [OPCJE]."_pl, scale->line);
    return std::move(header_);
}

// --- Writing

std::string CommentHead(const CGCodeRegister& codeRegister)
{
    // Both lines begin with a semicolon, by which Parse skips them.
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    return qv::Format(";%s wyd. %s\n;DATA: %02d-%02d-%d, GODZ: %02d:%02d\n", qv::ProgramTitle(codeRegister.GetOffice()),
                      qv::InstalledVersion.Text(), now.GetDay(), now.GetMonth(), now.GetYear(), now.GetHour(),
                      now.GetMinute());
}

std::string OpenSection(std::string_view name)
{
    return "\n[" + std::string(name) + "]\n";
}

// The job as this file tells of it.
JobData JobToWrite(const CGDatabase& database, const qv::SortaHeaderOptions& options)
{
    // A copy, so what is cleared below stays in the database.
    JobData job = database.GetJob();
    // An update that is not later than the export is left out, and TakeCentreData puts the time of
    // the export in its place on reading.
    if (!(job.lastUpdate > job.lastExport) && !job.lastExport.IsNull())
        job.lastUpdate = {};
    // Without the address TakeCentreData does not set takesUpdates, so a selection is not taken
    // for a job that gets updates.
    if (options.isSelection)
        job.serviceAddress.clear();
    if (options.isSelection && !options.isForCentre)
        job.lastSubmission = {};
    return job;
}

void WriteRegister(OptionWriter& writer, const CGCodeRegister& codeRegister, const qv::SortaHeaderOptions& options)
{
    // An empty name means that the register lies beside the target file, and then no key is
    // written.
    if (const std::string file = qv::RegisterAsNamed(codeRegister.GetRegisterFile(), options.target); !file.empty())
        writer.Text(qv::SortaKey::RegisterFile, file);
    if (!codeRegister.GetOfficeName().empty())
        writer.Text(qv::SortaKey::Office, codeRegister.GetOfficeName());
    // The key is left out when the configuration is the job's current one.
    if (codeRegister.GetConfigurationName() != CGCodeRegister::CurrentJobConfiguration())
        writer.Text(qv::SortaKey::Configuration, codeRegister.GetConfigurationName());
}

void WriteLines(std::string& text, const auto& lines)
{
    for (const std::string& line : lines) {
        qv::AppendOnLine(text, line);
        text += '\n';
    }
}

// Readers that do not know the section pass over it.
void AddSection(std::string& text, std::string_view name, const auto& lines)
{
    // No heading is written for an empty list.
    if (lines.empty())
        return;
    text += OpenSection(name);
    WriteLines(text, lines);
}

std::string ConfigurationLines(const CGDatabase& database)
{
    std::string text;
    WriteLines(text, database.GetJob().optionLines);
    constexpr int scales = 6;
    // Only a job without option lines of its own gets these six, one for each scale bit from 1 to
    // 32: Konfiguracja3 names the scale of bit 8.
    for (int i = 0; i < scales && database.GetJob().optionLines.empty(); ++i)
        text += qv::Format("Konfiguracja%d=%s\n", i, SheetScaleName(1 << i, database.GetRegister().GetVersion()));
    return text;
}

std::vector<std::string> LinesOfChangedParts(const CGDatabase& database)
{
    std::vector<std::string> lines;
    for (const auto& [identifier, parts] : database.CollectChangedSince()) {
        // An object without parts still needs its line: "X=" is read back as an empty set, while
        // parts a and b give "X=a" and "X=b".
        if (parts.empty())
            lines.push_back(identifier + "=");
        for (const std::string& part : parts)
            lines.push_back(identifier + "=" + part);
    }
    return lines;
}

void WriteAddresses(std::string& text, const std::vector<CCityStreetsDictionary>& addresses)
{
    const auto write = [&text](std::string_view key, std::initializer_list<std::string_view> fields) {
        std::string line;
        qv::FieldWriter writer(line);
        for (const std::string_view field : fields)
            writer.Quoted(field);
        // FieldWriter puts a comma before every field, so the first character is dropped:
        // M="A","B".
        text.append(key).append(line.substr(1)) += '\n';
    };
    for (const CCityStreetsDictionary& city : addresses) {
        write("M=", {city.city, city.secondText});
        for (const std::string& street : city.streets)
            write("U=", {street});
    }
}

} // namespace

const qv::SortaHeader::Option* qv::SortaHeader::Find(std::string_view key) const
{
    // Searched from the end, so the last of several equal keys counts.
    const auto found = std::find_if(options.rbegin(), options.rend(),
                                    [&](const Option& option) { return EqualNoCase(option.key, key); });
    return found == options.rend() ? nullptr : &*found;
}

std::string_view qv::SortaHeader::Value(std::string_view key) const
{
    // Gives the same empty text for a missing key and for an empty value; Find tells them apart.
    const Option* option = Find(key);
    return option ? option->value : std::string_view();
}

int qv::SortaHeader::Number(std::string_view key, int otherwise) const
{
    const Option* option = Find(key);
    // The substitute serves only for a missing key. A value beyond the range of int is clamped
    // before the cast.
    return option ? static_cast<int>(std::clamp<long long>(LeadingInteger(option->value), INT_MIN, INT_MAX))
                  : otherwise;
}

CQvError qv::HeaderError(std::string_view message, std::size_t line, std::source_location where)
{
    constexpr int code = 125;
    return CQvError(line ? FormatInserts(CoreText(1317), line, message) : std::string(message), {}, code)
        .SetErrFileAndLine(where);
}

qv::Result<qv::SortaHeader> qv::ParseSortaHeader(std::string_view text)
{
    return HeaderParser().Parse(text);
}

void qv::TakeCentreData(JobData& job, const SortaHeader& header)
{
    OptionTaker taker(header);
    TransferCentreData(taker, job);
    if (job.lastUpdate.IsNull())
        job.lastUpdate = job.lastExport;
    // Needs an explicit "0": a missing key gives an empty text and leaves updates off.
    job.takesUpdates = !job.serviceAddress.empty() && header.Value(SortaKey::IsUpdate) == "0";
}

void qv::TakePlace(JobData& job, const SortaHeader& header)
{
    // TextOrNone would keep the old name when the file gives none. The other three places do keep
    // theirs.
    job.view.name.clear();
    OptionTaker taker(header);
    TransferPlace(taker, job);
}

std::string qv::MakeSortaHeader(const CGDatabase& database, const SortaHeaderOptions& options)
{
    const CGCodeRegister& codeRegister = database.GetRegister();
    const JobData job = JobToWrite(database, options);
    // Any other kind gets a short head: version, system, scale, coordinate system and record
    // types, then the objects.
    const bool isExport = options.kind == SortaKind::Pqv;
    std::string text = CommentHead(codeRegister) + OpenSection(optionsSection);
    OptionWriter writer(text);
    writer.Text(SortaKey::Version, "1.00");
    writer.Text(SortaKey::System, codeRegister.GetSystemText());
    writer.Text(SortaKey::Scale, CQvScale::GetScaleDenomStr(static_cast<CQvBaseScale::QvScales>(job.mapScale)));
    writer.Text(SortaKey::Ucs, job.ucs.GetName());
    if (!isExport) {
        writer.Text("Rekord", "A,B,C,D,E");
        return text + OpenSection(objectsSection);
    }
    writer.Text("Rodzaj", "ALLCFG");
    writer.Text("Rekord", "A,B,C,D,E,V,M");
    WriteRegister(writer, codeRegister, options);
    // Read back in TakeCentreData, together with the service address.
    if (job.takesUpdates)
        writer.Text(SortaKey::IsUpdate, "0");
    TransferCentreData(writer, job);
    if (!options.isSelection) {
        // False becomes an empty text, for which Text writes no line.
        writer.Text(SortaKey::CorrectsStage, job.correctsStage ? "1" : "");
        writer.Text(SortaKey::LastDecision, job.lastDecision);
        writer.Text(SortaKey::CentreSystem, job.centreSystem);
    }
    TransferPlace(writer, job);
    // The heading can stand without a test, as there is always at least one configuration line.
    text += OpenSection(configurationsSection) + ConfigurationLines(database);
    if (!job.addresses.empty() && !options.isSelection) {
        text += OpenSection(addressesSection);
        WriteAddresses(text, job.addresses);
    }
    if (!job.rightsLines.empty()) {
        text += OpenSection(rightsSection);
        WriteLines(text, job.rightsLines);
    }
    // Others learn what the surveyor gave up; his own file keeps all.
    if (!options.isForCentre)
        AddSection(text, decisionsSection, options.isSelection ? CollectGivenUp(database) : job.decisions);
    // These sections go only into the full file that is not meant for the centre.
    if (!options.isForCentre && !options.isSelection) {
        AddSection(text, handedInSection, CollectDrawingsHandedIn(database));
        AddSection(text, changedSinceSection, LinesOfChangedParts(database));
    }
    // Has to be last: Parse stops at this heading and takes all that follows as objects, which the
    // caller appends.
    return text + OpenSection(objectsSection);
}
