/*
 * Keeps typed values in an INI file through QSettings, using a file format registered for it. A
 * setter builds the key "section/name" and hands QSettings a variant; WriteValues turns the map
 * into sections, and Encoded marks what plain text could not carry. ReadValues rebuilds the same
 * keys, and Decoded derives the type from the mark, which the getters compare with the type asked
 * for. Writing and reading must therefore change together, or existing files lose values.
 */
#include "qvcommon/files/settings.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/initext.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/trim.h"

#include <QFileDevice>
#include <QStandardPaths>

#include <algorithm>

namespace fs = std::filesystem;

namespace qv {

namespace {

// Values in the file are plain texts that an administrator can write by hand. Numbers, bytes and texts that
// could not stand there as they are carry a mark.
constexpr std::string_view numberMark = "number:";
constexpr std::string_view bytesMark = "bytes:";
constexpr std::string_view textMark = "text:";

// ReadValues trims each value and Decoded looks for marks, so a text with blanks at its ends, with
// a line break or with a mark at its start would come back changed.
bool IsPlain(std::string_view text)
{
    const auto isControl = [](char character) { return static_cast<unsigned char>(character) < ' '; };
    return text == Trim(text) && std::ranges::none_of(text, isControl) && !text.starts_with(numberMark) &&
           !text.starts_with(bytesMark) && !text.starts_with(textMark);
}

std::string Encoded(const QVariant& value)
{
    if (value.typeId() == QMetaType::LongLong)
        return std::string(numberMark) + std::to_string(value.toLongLong());
    if (value.typeId() == QMetaType::QByteArray)
        return std::string(bytesMark) + value.toByteArray().toHex().toStdString();
    // The text "number:5" becomes "text:6e756d6265723a35" and " a" becomes "text:2061", while "5"
    // stays as it is and reads back as a text.
    const std::string text = FromQt(value.toString());
    return IsPlain(text) ? text : std::string(textMark) + QByteArray::fromStdString(text).toHex().toStdString();
}

QVariant Decoded(std::string_view value)
{
    const auto bytes = [&](std::string_view mark) {
        return QByteArray::fromHex(
            QByteArray(value.data(), static_cast<qsizetype>(value.size())).mid(qsizetype(mark.size())));
    };
    if (value.starts_with(bytesMark))
        return bytes(bytesMark);
    if (value.starts_with(textMark))
        return ToQt(bytes(textMark).toStdString());
    if (!value.starts_with(numberMark))
        return ToQt(value);
    // A number that cannot be parsed gives an invalid variant, which the getters report as
    // missing.
    const auto number = ParseInteger(value.substr(numberMark.size()));
    return number ? QVariant(qlonglong(*number)) : QVariant();
}

bool ReadValues(QIODevice& device, QSettings::SettingsMap& values)
{
    std::string text = device.readAll().toStdString();
    DropCarriageReturns(text);
    const IniText ini(std::move(text));
    for (const IniText::Section& section : ini.Sections()) {
        LineReader lines(ini.Body(section));
        // A key that occurs twice in a section keeps its last value, since insert replaces.
        for (std::string_view next; lines.Next(next);)
            if (const IniLine line(next); line.hasValue && !line.IsComment())
                values.insert(ToQt(ini.Name(section)) + u'/' + ToQt(Trim(line.key)), Decoded(Trim(line.value)));
    }
    return true;
}

// QSettings' own format takes a file cut short by a full disk for a written one.
bool WriteValues(QIODevice& device, const QSettings::SettingsMap& values)
{
    std::string text;
    QString section;
    for (const auto& [key, value] : values.asKeyValueRange()) {
        const qsizetype slash = key.lastIndexOf(u'/');
        // The map is sorted, so neighbours can share a header. The first entry always needs one,
        // even if its section equals the empty start value.
        if (text.empty() || key.left(slash) != section) {
            section = key.left(slash);
            text.append("[").append(FromQt(section)).append("]\n");
        }
        text.append(FromQt(key.mid(slash + 1))).append("=").append(Encoded(value)).append("\n");
    }
    text = WithCarriageReturns(text);
    const auto size = static_cast<qint64>(text.size());
    auto* file = qobject_cast<QFileDevice*>(&device);
    // The flush pushes Qt's buffer to the file, so that a full disk shows here. A false result
    // ends up in the status that Save checks.
    return device.write(text.data(), size) == size && (!file || file->flush());
}

QSettings::Format SettingsFormat()
{
    // Registered once per process, because QSettings has only a limited number of places for
    // custom formats.
    static const QSettings::Format format = QSettings::registerFormat("ini", ReadValues, WriteValues);
    return format;
}

fs::path SettingsFolder(SettingsScope scope)
{
    if (const QString chosen = qEnvironmentVariable("QV_SETTINGS_DIR"); !chosen.isEmpty())
        return PathFromQt(chosen) / (scope == SettingsScope::User ? "user" : "machine");
    // The list begins with the user's own place. If it has a single entry, both scopes get the
    // same folder.
    const QStringList places = QStandardPaths::standardLocations(QStandardPaths::GenericConfigLocation);
    return PathFromQt(scope == SettingsScope::User ? places.first() : places.last()) / "Brovik/PLANORIS 7 Orvex";
}

QString KeyOf(std::string_view section, std::string_view name)
{
    // A slash in the name moves the section border but keeps the key: "S" and "a/b" give "S/a/b",
    // written as b under [S/a] and read back as "S/a/b".
    return ToQt(section.empty() ? "General" : section) + u'/' + ToQt(name);
}

} // namespace

Settings::Settings(SettingsScope scope) : Settings(SettingsFolder(scope) / "settings.ini") {}

// Only this one file is consulted; a value missing for the user is not looked up for the machine.
Settings::Settings(const fs::path& file) : store_(std::make_unique<QSettings>(PathToQt(file), SettingsFormat())) {}

std::optional<std::int64_t> Settings::GetNumber(std::string_view section, std::string_view name) const
{
    const QVariant value = store_->value(KeyOf(section, name));
    // A line "n=5" written by hand is a text and gives nothing here; it takes "n=number:5".
    return value.typeId() == QMetaType::LongLong ? std::optional(value.toLongLong()) : std::nullopt;
}

std::optional<std::string> Settings::GetText(std::string_view section, std::string_view name) const
{
    const QVariant value = store_->value(KeyOf(section, name));
    return value.typeId() == QMetaType::QString ? std::optional(FromQt(value.toString())) : std::nullopt;
}

std::optional<std::vector<std::byte>> Settings::GetBytes(std::string_view section, std::string_view name) const
{
    const QVariant value = store_->value(KeyOf(section, name));
    if (value.typeId() != QMetaType::QByteArray)
        return {};
    const QByteArray bytes = value.toByteArray();
    const auto view = std::as_bytes(std::span(bytes.data(), static_cast<std::size_t>(bytes.size())));
    return std::vector(view.begin(), view.end());
}

void Settings::SetNumber(std::string_view section, std::string_view name, std::int64_t value)
{
    // std::int64_t can be long, which has another type id; the cast gives the one that Encoded and
    // GetNumber test for.
    store_->setValue(KeyOf(section, name), qlonglong(value));
}

void Settings::SetText(std::string_view section, std::string_view name, std::string_view value)
{
    store_->setValue(KeyOf(section, name), ToQt(value));
}

void Settings::SetBytes(std::string_view section, std::string_view name, std::span<const std::byte> value)
{
    // An empty span is written as "bytes:" and reads back as an empty vector, not as missing.
    store_->setValue(KeyOf(section, name),
                     QByteArray(reinterpret_cast<const char*>(value.data()), static_cast<qsizetype>(value.size())));
}

void Settings::Remove(std::string_view section, std::string_view name)
{
    store_->remove(KeyOf(section, name));
}

CQvError Settings::Save()
{
    store_->sync();
    if (store_->status() != QSettings::NoError)
        return FileError(3213, PathFromQt(store_->fileName()));
    return {};
}

fs::path UserSettingsFolder()
{
    return SettingsFolder(SettingsScope::User);
}

} // namespace qv
