#include "core/exchange/registersearch.h"

#include "core/register/offices.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"

namespace {

constexpr std::string_view registerName = "QvOrvex.ini";

std::filesystem::path CodeSetFolder()
{
    return qv::DataFolder() / "System_cfg";
}

bool IsFile(const std::filesystem::path& path)
{
    std::error_code notThere;
    return std::filesystem::is_regular_file(path, notThere);
}

bool LiesBelow(const std::filesystem::path& path, const std::filesystem::path& folder)
{
    std::error_code unreadable;
    const auto way = std::filesystem::weakly_canonical(path, unreadable)
                         .lexically_relative(std::filesystem::weakly_canonical(folder, unreadable));
    return !way.empty() && *way.begin() != "..";
}

bool IsOnNetwork(std::string_view path)
{
    return path.starts_with("\\\\") || path.starts_with("//");
}

// Whoever made the file could name anything; the user sees a register from elsewhere before it is used.
bool MayUseUnseen(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile)
{
    return LiesBelow(registerFile, dataFile.parent_path()) || LiesBelow(registerFile, qv::DataFolder());
}

// A job that came to another folder or computer names its code set where that no longer lies; the installed one of the
// same name is meant.
std::filesystem::path FindInstalled(std::string_view named)
{
    const std::filesystem::path set = qv::PathFromText(named).parent_path().filename();
    if (set.empty() || set == "." || set == "..")
        return {};
    return qv::FindWithoutCase(CodeSetFolder() / set / registerName);
}

// As the user knows it: by its folder.
std::string NameOfSet(std::string_view named)
{
    const std::string folder = qv::TextFromPath(qv::PathFromText(named).parent_path().filename());
    return folder.empty() || folder.starts_with('.') ? std::string(named) : folder;
}

std::filesystem::path FindNamed(std::string_view named, const std::filesystem::path& folder)
{
    const auto path = named.empty() || IsOnNetwork(named) ? std::filesystem::path() : qv::ResolvePath(named, folder);
    const auto installed = FindInstalled(named);
    // An older installation may still be there, with the same set.
    return IsFile(path) && !qv::HaveSameContent(path, installed) ? path : installed;
}

} // namespace

std::optional<qv::CodeSetWish> qv::FindRegister(const std::filesystem::path& dataFile,
                                                std::optional<std::string_view> named, std::string_view officeName,
                                                const CodeSetChooser& chooseCodeSet)
{
    const std::filesystem::path folder = dataFile.parent_path();
    CodeSetWish wish{FindWithoutCase(folder / registerName), FindOfficeIndex(officeName), std::string(officeName)};
    const bool needsOffice = officeName.empty() && GetOffices().size() > 1;
    const std::filesystem::path ofFile = FindNamed(named.value_or(""), folder);
    if (!IsFile(wish.registerFile))
        wish.registerFile = IsFile(ofFile) ? ofFile : std::filesystem::path();
    else if (IsFile(ofFile) && LiesBelow(ofFile, CodeSetFolder()) && !HaveSameContent(ofFile, wish.registerFile))
        wish.otherRegister = ofFile; // whoever put a set there may have meant only his own job
    if (wish.registerFile.empty() && named)
        wish.missingSet = NameOfSet(*named);
    if (!wish.registerFile.empty() && !needsOffice && wish.otherRegister.empty() &&
        MayUseUnseen(wish.registerFile, dataFile))
        return wish;
    return chooseCodeSet ? chooseCodeSet(wish) : std::nullopt;
}

std::string qv::RegisterAsNamed(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile)
{
    if (LiesBeside(registerFile, dataFile))
        return {};
    constexpr std::size_t longest = 255; // text of a job file
    const std::string named = TextFromPath(registerFile);
    return named.size() <= longest
               ? named
               : TextFromPath(registerFile.parent_path().filename() / registerFile.filename()); // see FindInstalled
}

bool qv::HasOtherRegisterBeside(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile)
{
    const auto beside = FindWithoutCase(dataFile.parent_path() / registerName);
    return IsFile(beside) && !LiesBeside(registerFile, dataFile) && !HaveSameContent(registerFile, beside);
}

bool qv::LiesBeside(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile)
{
    std::error_code different;
    return std::filesystem::equivalent(registerFile, FindWithoutCase(dataFile.parent_path() / registerName), different);
}
