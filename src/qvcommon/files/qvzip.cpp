#include "qvcommon/files/qvzip.h"

#include "qvcommon/files/crc32.h"
#include "qvcommon/files/deflate.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/texttable.h"

#include <QStringConverter>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <vector>
#include <zip.h>

namespace fs = std::filesystem;

namespace {

std::string Utf8(const fs::path& path)
{
    const std::u8string text = path.u8string();
    return std::string(text.begin(), text.end());
}

// Polish Windows packs names in code page 852 without saying so.
QString FromCodePage852(std::string_view name)
{
    constexpr std::string_view bytes = "\xA5\x86\xA9\x88\xE4\xA2\x98\xAB\xBE\xA4\x8F\xA8\x9D\xE3\xE0\x97\x8D\xBD";
    constexpr std::u16string_view letters = u"ąćęłńóśźżĄĆĘŁŃÓŚŹŻ";
    QString text;
    for (const char byte : name) {
        const std::size_t place = bytes.find(byte);
        const bool ascii = static_cast<unsigned char>(byte) < 0x80;
        text += ascii ? QChar(QLatin1Char(byte)) : place < letters.size() ? QChar(letters[place]) : QChar(u'_');
    }
    return text;
}

std::string EntryName(const char* name)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(name);
    return FromQt(utf8.hasError() ? FromCodePage852(name) : text);
}

// Nothing when the name leads elsewhere than into the folder where it is unpacked.
std::string HarmlessFileName(std::string_view entryName)
{
    std::string path(entryName);
    std::ranges::replace(path, '\\', '/');
    const bool leadsOut = path.starts_with('/') || path.find(':') != std::string::npos ||
                          ("/" + path + "/").find("/../") != std::string::npos;
    const std::string name = path.substr(path.rfind('/') + 1);
    return leadsOut || name.empty() ? std::string() : Convert2FileName(name);
}

// An entry as the archive will hold it.
struct PackedEntry
{
    std::string bytes;
    std::uint64_t unpackedSize = 0;
    std::uint32_t checksum = 0;
    std::time_t modificationTime = 0;
    std::size_t position = 0;
};

qv::Result<PackedEntry> PackEntry(const fs::path& file)
{
    std::string content;
    if (CQvError error = qv::ReadWholeFile(file, content, CQvZip::UnpackedSizeLimit); error.IsError())
        return error;
    auto [bytes, error] = qv::Deflate(content);
    if (error.IsError())
        return error;
    CCRC32 sum;
    sum.StartCRC32();
    sum.CalculateCRC32(content);
    std::error_code unknown;
    const fs::file_time_type time = fs::last_write_time(file, unknown);
    return PackedEntry{std::move(bytes), content.size(), sum.StopCRC32(),
                       unknown ? std::time(nullptr)
                               : std::chrono::system_clock::to_time_t(std::chrono::file_clock::to_sys(time))};
}

zip_int64_t Describe(const PackedEntry& entry, void* target)
{
    zip_stat_t stat;
    zip_stat_init(&stat);
    stat.comp_method = ZIP_CM_DEFLATE;
    stat.comp_size = entry.bytes.size();
    stat.size = entry.unpackedSize;
    stat.crc = entry.checksum;
    stat.mtime = entry.modificationTime;
    stat.valid = ZIP_STAT_COMP_METHOD | ZIP_STAT_COMP_SIZE | ZIP_STAT_SIZE | ZIP_STAT_CRC | ZIP_STAT_MTIME;
    std::memcpy(target, &stat, sizeof stat);
    return sizeof stat;
}

// How the library asks for an entry that is packed already.
zip_int64_t GivePackedEntry(void* given, void* target, zip_uint64_t size, zip_source_cmd_t command)
{
    auto* entry = static_cast<PackedEntry*>(given);
    switch (command) {
    case ZIP_SOURCE_OPEN:
        entry->position = 0;
        return 0;
    case ZIP_SOURCE_READ: {
        const std::size_t count = entry->bytes.copy(static_cast<char*>(target), size, entry->position);
        entry->position += count;
        return static_cast<zip_int64_t>(count);
    }
    case ZIP_SOURCE_STAT:
        return Describe(*entry, target);
    case ZIP_SOURCE_CLOSE:
        return 0;
    case ZIP_SOURCE_FREE:
        delete entry;
        return 0;
    default:
        return -1;
    }
}

CQvError NotOpen()
{
    return CQvError(qv::CommonText(3217));
}

} // namespace

void CQvZip::Free::operator()(zip* archive) const
{
    zip_discard(archive);
}
void CQvZip::Free::operator()(zip_source* source) const
{
    zip_source_free(source);
}

CQvZip::~CQvZip()
{
    if (archive_)
        static_cast<void>(Close().IsError());
}

CQvError CQvZip::GetError() const
{
    return CQvError(FromQt(QString::fromUtf8(zip_strerror(archive_.get()))));
}

CQvError CQvZip::Create(const fs::path& file)
{
    memory_.reset();
    int code = 0;
    // The library would notice a missing folder only when the archive is closed.
    std::error_code error;
    const fs::path folder = fs::absolute(file, error).parent_path();
    archive_.reset(fs::is_directory(folder, error) ? zip_open(Utf8(file).c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code)
                                                   : nullptr);
    if (!archive_)
        return CQvError("Błąd otwarcia pliku archiwum!"_pl, qv::TextFromPath(file)).SetErrFileAndLine();
    return {};
}

CQvError CQvZip::CreateInMemory()
{
    return OpenSource(zip_source_buffer_create(nullptr, 0, 0, nullptr), ZIP_CREATE | ZIP_TRUNCATE).SetErrFileAndLine();
}

CQvError CQvZip::OpenInMemory(std::string_view archive)
{
    return OpenSource(zip_source_buffer_create(archive.data(), archive.size(), 0, nullptr), ZIP_RDONLY)
        .SetErrFileAndLine();
}

CQvError CQvZip::OpenSource(zip_source* source, int flags)
{
    archive_.reset();
    memory_.reset(source);
    if (source)
        archive_.reset(zip_open_from_source(source, flags, nullptr));
    if (!archive_)
        return CQvError("Błąd otwarcia archiwum w pamięci!"_pl).SetErrFileAndLine();
    zip_source_keep(source); // the archive owns the source now; its bytes are wanted after it is closed
    return {};
}

CQvError CQvZip::AddFile(std::string_view name, const fs::path& file)
{
    if (!archive_)
        return NotOpen().SetErrFileAndLine();
    auto [packed, unreadable] = PackEntry(file);
    if (unreadable.IsError())
        return unreadable;
    auto owned = std::make_unique<PackedEntry>(std::move(packed));
    zip_source* source = zip_source_function(archive_.get(), GivePackedEntry, owned.get());
    if (!source)
        return GetError().SetErrFileAndLine();
    static_cast<void>(owned.release()); // freed with the source
    const QByteArray entry = ToQt(name).replace(u'\\', u'/').toUtf8();
    if (zip_file_add(archive_.get(), entry.constData(), source, ZIP_FL_ENC_UTF_8) < 0) {
        const CQvError failure = GetError();
        zip_source_free(source);
        return CQvError(failure).SetErrFileAndLine();
    }
    return {};
}

CQvError CQvZip::AddFiles(const fs::path& folder, std::string_view pattern)
{
    const std::vector<fs::path> files = QvFilesNameInPath(folder, false, pattern);
    if (files.empty())
        return qv::FileError(3221, folder / qv::PathFromText(pattern));
    for (const fs::path& file : files)
        if (CQvError error = AddFile(qv::TextFromPath(file.filename()), file); error.IsError())
            return error.SetErrFileAndLine();
    return {};
}

CQvError CQvZip::AddFolderContent(const fs::path& folder, std::string_view subPath, bool recurse)
{
    if (!archive_)
        return NotOpen().SetErrFileAndLine();
    const fs::path start = folder / qv::PathFromText(subPath);
    std::error_code error;
    const std::string prefix = subPath.empty() || subPath.ends_with('/') || subPath.ends_with('\\')
                                   ? std::string(subPath)
                                   : std::string(subPath) + "/";
    if (!prefix.empty())
        zip_dir_add(archive_.get(), ToQt(prefix).replace(u'\\', u'/').toUtf8().constData(), ZIP_FL_ENC_UTF_8);
    for (fs::directory_iterator entry(start, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = prefix + qv::TextFromPath(entry->path().filename());
        CQvError failure;
        if (!entry->is_directory())
            failure = AddFile(name, entry->path());
        else if (recurse && !entry->is_symlink())
            failure = AddFolderContent(folder, name, recurse);
        if (failure.IsError())
            return failure.SetErrFileAndLine();
    }
    return error ? qv::FileError(3211, start, error) : CQvError();
}

CQvError CQvZip::Close()
{
    if (!archive_)
        return {};
    if (zip_close(archive_.get()) != 0)
        return GetError().SetErrFileAndLine();
    static_cast<void>(archive_.release()); // freed by zip_close
    return {};
}

qv::Result<std::string> CQvZip::GetMemoryBuff()
{
    if (!memory_)
        return NotOpen().SetErrFileAndLine();
    if (CQvError error = Close(); error.IsError())
        return error.SetErrFileAndLine();
    zip_stat_t stat;
    zip_stat_init(&stat);
    std::string bytes;
    if (zip_source_stat(memory_.get(), &stat) == 0 && zip_source_open(memory_.get()) == 0) {
        bytes.resize(stat.size);
        const zip_int64_t count = zip_source_read(memory_.get(), bytes.data(), bytes.size());
        zip_source_close(memory_.get());
        if (count == static_cast<zip_int64_t>(bytes.size()))
            return bytes;
    }
    return CQvError("Błąd otwarcia archiwum w pamięci!"_pl).SetErrFileAndLine();
}

CQvError CQvZip::Open(const fs::path& file)
{
    memory_.reset();
    int code = 0;
    archive_.reset(zip_open(Utf8(file).c_str(), ZIP_RDONLY, &code));
    if (!archive_)
        return CQvError("Błąd otwarcia pliku archiwum!"_pl, qv::TextFromPath(file)).SetErrFileAndLine();
    return {};
}

qv::Result<int> CQvZip::GetNoItems() const
{
    if (!archive_)
        return NotOpen().SetErrFileAndLine();
    return static_cast<int>(zip_get_num_entries(archive_.get(), 0));
}

qv::Result<CQvZip::EntryStc> CQvZip::GetZipItemData(int index) const
{
    if (!archive_)
        return NotOpen().SetErrFileAndLine();
    zip_stat_t stat;
    zip_stat_init(&stat);
    const auto place = static_cast<zip_uint64_t>(index);
    if (zip_stat_index(archive_.get(), place, ZIP_FL_ENC_RAW, &stat) != 0)
        return GetError().SetErrFileAndLine();
    EntryStc entry;
    entry.name = EntryName(stat.name);
    entry.modificationTime = stat.mtime;
    entry.compressedSize = stat.comp_size;
    entry.unpackedSize = stat.size;
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    if (zip_file_get_external_attributes(archive_.get(), place, 0, &system, &attributes) == 0) {
        constexpr zip_uint32_t fileType = 0170000;
        constexpr zip_uint32_t link = 0120000;
        entry.attributes = attributes & 0xFFFF;
        entry.isLink = system == ZIP_OPSYS_UNIX && (attributes >> 16 & fileType) == link;
    }
    return entry;
}

CQvError CQvZip::UnzipItem(int index, const fs::path& target, std::uint64_t sizeLimit) const
{
    if (!archive_)
        return NotOpen().SetErrFileAndLine();
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> entry(
        zip_fopen_index(archive_.get(), static_cast<zip_uint64_t>(index), 0), zip_fclose);
    if (!entry)
        return GetError().SetErrFileAndLine();
    qv::SafeFile file(target);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    std::vector<char> block(std::size_t(1) << 16);
    // The size that the archive states may be a lie, so what really comes out is counted.
    for (std::uint64_t size = 0;;) {
        const zip_int64_t count = zip_fread(entry.get(), block.data(), block.size());
        if (count < 0)
            return CQvError(FromQt(QString::fromUtf8(zip_file_strerror(entry.get())))).SetErrFileAndLine();
        if (count == 0)
            return file.Commit().SetErrFileAndLine();
        size += static_cast<std::uint64_t>(count);
        if (size > sizeLimit)
            return qv::FileError(3219, target);
        file.Write(std::string_view(block.data(), static_cast<std::size_t>(count)));
    }
}

qv::Result<fs::path> CQvZip::UnzipItemIntoFolder(int index, const fs::path& folder, std::uint64_t sizeLimit) const
{
    const auto [entry, error] = GetZipItemData(index);
    if (error.IsError())
        return CQvError(error).SetErrFileAndLine();
    const std::string name = HarmlessFileName(entry.name);
    if (name.empty() || entry.isLink)
        return CQvError(qv::FilledText(3218, {entry.name})).SetErrFileAndLine();
    const fs::path target = folder / qv::PathFromText(name);
    if (CQvError failure = UnzipItem(index, target, sizeLimit); failure.IsError())
        return failure.SetErrFileAndLine();
    return target;
}
