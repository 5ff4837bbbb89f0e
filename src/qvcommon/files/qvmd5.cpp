#include "qvcommon/files/qvmd5.h"

#include "qvcommon/files/fileblocks.h"

#include <QCryptographicHash>

namespace {

void Add(QCryptographicHash& hash, std::string_view bytes)
{
    hash.addData(QByteArrayView(bytes.data(), static_cast<qsizetype>(bytes.size())));
}

} // namespace

std::string CQvMD5::MD5String(std::string_view text)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    Add(hash, text);
    return hash.result().toHex().toStdString();
}

std::string CQvMD5::MD5File(const std::filesystem::path& file)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    const CQvError error = qv::ReadInBlocks(file, [&](std::string_view block) { Add(hash, block); });
    return error.IsError() ? std::string() : hash.result().toHex().toStdString();
}

std::string CQvMD5::PrintMD5(std::span<const std::byte, 16> digest)
{
    return QByteArray(reinterpret_cast<const char*>(digest.data()), 16).toHex().toStdString();
}
