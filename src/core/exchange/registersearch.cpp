#include "core/exchange/registersearch.h"

#include "qvcommon/files/paths.h"

namespace {

constexpr std::string_view registerName = "QvOrvex.ini";

bool IsFile(const std::filesystem::path& path)
{
    std::error_code notThere;
    return std::filesystem::is_regular_file(path, notThere);
}

} // namespace

std::optional<qv::CodeSetWish> qv::FindRegister(const std::filesystem::path& dataFile, std::string_view named,
                                                int officeIndex, const CodeSetChooser& chooseCodeSet)
{
    const std::filesystem::path folder = dataFile.parent_path();
    CodeSetWish wish{FindWithoutCase(folder / registerName), officeIndex};
    if (!IsFile(wish.registerFile))
        wish.registerFile = named.empty() ? std::filesystem::path() : ResolvePath(named, folder);
    if (!IsFile(wish.registerFile))
        wish.registerFile.clear();
    if (!wish.registerFile.empty() && officeIndex != 0)
        return wish;
    return chooseCodeSet ? chooseCodeSet(wish) : std::nullopt;
}

bool qv::LiesBeside(const std::filesystem::path& registerFile, const std::filesystem::path& dataFile)
{
    std::error_code different;
    return std::filesystem::equivalent(registerFile, FindWithoutCase(dataFile.parent_path() / registerName), different);
}
