// The sections that stand before the objects of a SORTA file.
#pragma once

#include "core/database/jobdata.h"
#include "core/exchange/sorta/records.h"
#include "qvcommon/base/result.h"
#include "qvcommon/text/codepage.h"

#include <filesystem>
#include <set>
#include <source_location>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

class CGDatabase;

namespace qv {

namespace SortaKey {
inline constexpr std::string_view Version = "WersjaFormatu";
inline constexpr std::string_view System = "System";
inline constexpr std::string_view Scale = "Skala";
inline constexpr std::string_view Ucs = "Układ"_pl;
inline constexpr std::string_view RegisterFile = "QvOrvexIni";
inline constexpr std::string_view Office = "PracaDlaODGiK";
inline constexpr std::string_view Configuration = "KonfiguracjaWidoczności"_pl;
inline constexpr std::string_view IsUpdate = "AktualizacjaRóżnicowa"_pl;
inline constexpr std::string_view JobNumber = "NumerKERG";
inline constexpr std::string_view ServiceAddress = "AdresDoAktualizacji";
inline constexpr std::string_view MaterialCode = "KodMateriału"_pl;
// Only in whole jobs
inline constexpr std::string_view CorrectsStage = "PoprawaEtapu";
inline constexpr std::string_view LastDecision = "DecyzjaKERG";
inline constexpr std::string_view CentreSystem = "UkładOśrodka"_pl;
} // namespace SortaKey

// Its texts belong to the file.
struct SortaHeader
{
    struct Option
    {
        std::string_view key, value;
        std::size_t line;
    };

    std::vector<Option> options;
    std::size_t optionsLine = 0;
    std::vector<std::string_view> configurations;
    std::vector<CCityStreetsDictionary> addresses;
    bool hasAddresses = false;
    std::vector<std::string> rightsLines;
    bool hasRightsLines = false;
    std::vector<std::string_view> deleted;                // identifiers
    std::unordered_set<std::string_view> objectsOfSource; // likewise
    std::set<std::string> decisions;                      // of the surveyor whose job it is
    std::set<std::string> drawingsHandedIn;               // likewise, of a whole job
    ChangedParts changedSince;                            // likewise

    std::string_view objects; // what stands behind the header
    std::size_t objectsLine = 0;

    // Of a repeated key the last one counts.
    const Option* Find(std::string_view key) const;
    std::string_view Value(std::string_view key) const;
    int Number(std::string_view key, int otherwise) const;
};

// `line` is the one to blame; 0 for none.
CQvError HeaderError(std::string_view message, std::size_t line = 0,
                     std::source_location where = std::source_location::current());
// A file of nothing but comments gives an empty header.
Result<SortaHeader> ParseSortaHeader(std::string_view text);

// What the centre knows of the job; only a sealed file may say it.
void TakeCentreData(JobData& job, const SortaHeader& header);
// View and cadastral place, which any file may bring.
void TakePlace(JobData& job, const SortaHeader& header);

struct SortaHeaderOptions
{
    SortaKind kind = SortaKind::Stq;
    bool isSelection = false;
    bool isForCentre = false;
    std::filesystem::path target;
};
std::string MakeSortaHeader(const CGDatabase& database, const SortaHeaderOptions& options);

} // namespace qv
