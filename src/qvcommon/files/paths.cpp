#include "qvcommon/files/paths.h"

#include "qvcommon/text/qttext.h"

#include <QCoreApplication>

#include <algorithm>

namespace fs = std::filesystem;

namespace {

bool HasDrive(std::string_view text)
{
    return text.size() > 1 && text[1] == ':' &&
           ((text[0] >= 'A' && text[0] <= 'Z') || (text[0] >= 'a' && text[0] <= 'z'));
}

bool IsForeign(std::string_view text)
{
#ifdef _WIN32
    static_cast<void>(text);
    return false;
#else
    return HasDrive(text) || text.starts_with("\\\\");
#endif
}

} // namespace

fs::path qv::PathFromQt(const QString& path)
{
    const QByteArray utf8 = path.toUtf8();
    return fs::path(std::u8string(utf8.begin(), utf8.end()));
}

QString qv::PathToQt(const fs::path& path)
{
    const std::u8string utf8 = path.u8string();
    return QString::fromUtf8(reinterpret_cast<const char*>(utf8.data()), static_cast<qsizetype>(utf8.size()));
}

fs::path qv::PathFromText(std::string_view text)
{
    std::string turned(text);
    std::ranges::replace(turned, '\\', '/');
    return PathFromQt(ToQt(turned));
}

std::string qv::TextFromPath(const fs::path& path)
{
    return FromQt(PathToQt(path));
}

fs::path qv::FindWithoutCase(const fs::path& path)
{
    std::error_code error;
    if (path.empty() || fs::exists(path, error))
        return path;
    const fs::path name = path.filename();
    const fs::path parent = path.parent_path();
    if (name.empty() || parent == path)
        return parent == path ? path : FindWithoutCase(parent) / "";
    const fs::path folder = FindWithoutCase(parent);
    if (fs::exists(folder / name, error))
        return folder / name;
    const QString wanted = PathToQt(name);
    for (fs::directory_iterator entry(folder.empty() ? fs::path(".") : folder, error), end; !error && entry != end;
         entry.increment(error))
        if (PathToQt(entry->path().filename()).compare(wanted, Qt::CaseInsensitive) == 0)
            return folder / entry->path().filename();
    return folder / name;
}

fs::path qv::FindFreeName(const fs::path& wanted, const std::function<bool(const fs::path&)>& isTaken)
{
    fs::path path = wanted;
    for (int i = 2; isTaken(path); ++i) {
        fs::path name = wanted.stem();
        name += " (" + std::to_string(i) + ")";
        name += wanted.extension();
        path.replace_filename(name);
    }
    return path;
}

fs::path qv::ResolvePath(std::string_view text, const fs::path& folder)
{
    const fs::path path = PathFromText(text);
    return FindWithoutCase(folder / (IsForeign(text) ? path.filename() : path));
}

fs::path qv::DataFolder()
{
    if (const QString chosen = qEnvironmentVariable("QV_DATA_DIR"); !chosen.isEmpty())
        return PathFromQt(chosen);
    const fs::path start =
        QCoreApplication::instance() ? PathFromQt(QCoreApplication::applicationDirPath()) : fs::current_path();
    // An installed program has the data beside it; a built one lies some folders below the source tree.
    constexpr int levels = 6;
    fs::path folder = start;
    for (int level = 0; level < levels; ++level, folder = folder.parent_path())
        for (const fs::path& candidate : {folder, folder / "data"})
            if (std::error_code error; fs::is_directory(candidate / "System_cfg", error))
                return candidate;
    return start;
}
