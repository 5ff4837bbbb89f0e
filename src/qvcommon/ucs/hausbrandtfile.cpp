/*
 * Reads the points of a Hausbrandt correction from either of two binary formats, told apart by the
 * magic at the start. Ready corrections have to name the systems in use and are taken as they
 * stand. Common points give corrections as known minus computed coordinates, both in the target
 * system; they are transformed first where the file holds them in another one. The first error
 * ends the reading, so no partial set of points comes out.
 */
#include "qvcommon/ucs/hausbrandtfile.h"

#include "qvcommon/files/bytereader.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace qv {

namespace {

using Params = std::vector<CQvHausbrandt::CParams>;

constexpr int textBrokenFormat = 3168;
constexpr int textUnsupportedSecondary = 3169;
constexpr int textOtherPrimary = 3170;
constexpr int textOtherSecondary = 8003;

// The length is given because the closing zero byte belongs to the magic; without it the view
// would end before that byte.
constexpr std::string_view Magic("$PLANORIS V$\0", 13);
constexpr std::size_t systemNameWidth = 32;

// The default argument is evaluated at the call, so the error records the line that found the
// fault, not this function.
CQvError Failure(int text, std::initializer_list<std::string_view> values = {},
                 std::source_location where = std::source_location::current())
{
    return CQvError(FilledText(text, values)).SetErrFileAndLine(where);
}

// Refuses unset values and infinities, and NaN too, because every comparison with it is false.
bool AreCoordinates(std::initializer_list<double> values)
{
    return std::ranges::all_of(values, [](double value) { return std::abs(value) < NotSet; });
}

// Magic, 16-bit version, 128 bytes of description, names of the source and the target system, then records of a name
// and four doubles up to the end of the file.
Result<CQvHausbrandt> ParseReadyCorrections(ByteReader reader, std::string_view fileName, const HausbrandtUse& use)
{
    constexpr int version = 1;
    constexpr std::size_t descriptionWidth = 128;
    constexpr std::size_t pointNameWidth = 32;

    reader.Skip(Magic.size());
    const auto fileVersion = reader.Read<std::uint16_t>();
    // A file that ends within the version isn't reported as a wrong version; the check after the
    // next skip catches it.
    if (reader.IsValid() && fileVersion != version)
        return Failure(8005, {fileName});
    reader.Skip(descriptionWidth);
    if (!reader.IsValid())
        return Failure(8004, {fileName});
    const std::string_view source = reader.ReadFixedText(systemNameWidth);
    if (!reader.IsValid())
        return Failure(8006);
    const std::string_view target = reader.ReadFixedText(systemNameWidth);
    if (!reader.IsValid())
        return Failure(8007);
    // Names written in the file may differ in case from those in use. The other format compares
    // exactly, as its names come from SystemOfKind.
    if (!EqualNoCase(source, use.source))
        return Failure(textOtherPrimary, {fileName, source, use.source});
    if (!EqualNoCase(target, use.target))
        return Failure(textOtherSecondary, {fileName, target, use.target});

    Params params;
    // No count is stored: a record takes 32 + 4 * 8 = 64 bytes, and a remainder shorter than that
    // is an error. No records at all give an empty set.
    while (reader.Left() > 0) {
        const std::string_view name = reader.ReadFixedText(pointNameWidth);
        if (!reader.IsValid())
            return Failure(8008);
        std::array<double, 4> values;
        constexpr int firstText = 8009;
        // Each of the four values has its own message, 8009 to 8012: a bad third one (i = 2) gives
        // 8011.
        for (int i = 0; i < 4; ++i) {
            values[i] = reader.Read<double>();
            if (!reader.IsValid() || !AreCoordinates({values[i]}))
                return Failure(firstText + i, {name});
        }
        // The first two values are the point's position, the last two its correction, in the same
        // order as ParseCommonPoints builds them.
        params.push_back({{values[0], values[1]}, {values[2], values[3]}, std::string(name)});
    }
    return CQvHausbrandt(std::move(params));
}

// The pairs stand as in the file; which of them is the known one is decided in ParseCommonPoints.
struct CommonPoint
{
    std::string name;
    CQvPoint2 first;
    CQvPoint2 second;
};

// The system names refer to literals, so they stay valid after the file's bytes are gone.
struct CommonPointFile
{
    std::string_view primary; // empty when the first pairs are no computed coordinates of a state system
    std::string_view secondary;
    std::vector<CommonPoint> points;
};

// Kinds count from 1: 6 gives "2000_15" and 10 gives "1992". Zero, negative and larger kinds give
// an empty name.
std::string_view SystemOfKind(std::int32_t kind)
{
    constexpr std::string_view systems[] = {"1965_1",  "1965_2",  "1965_3",  "1965_4",  "1965_5",
                                            "2000_15", "2000_18", "2000_21", "2000_24", "1992"};
    return kind >= 1 && kind <= std::ssize(systems) ? systems[kind - 1] : std::string_view();
}

// The significand is read in a statement of its own, since the order in which call arguments are
// evaluated isn't fixed and it comes first in the file.
double ReadExtended(ByteReader& reader)
{
    const auto significand = reader.Read<std::uint64_t>();
    return ExtendedToDouble(significand, reader.Read<std::uint16_t>());
}

CQvPoint2 ReadPair(ByteReader& reader)
{
    const double x = ReadExtended(reader);
    return {x, ReadExtended(reader)};
}

// Text with its length, kinds of the primary and the secondary system, count, then records of a name with its length
// and two pairs of ten-byte reals.
std::optional<CommonPointFile> ReadCommonPoints(ByteReader reader)
{
    // An empty name still takes the four bytes of its length, then come four reals of ten bytes.
    constexpr std::size_t smallestRecord = 4 + 4 * 10;

    CommonPointFile file;
    reader.Skip(reader.Read<std::uint32_t>());
    file.primary = SystemOfKind(reader.Read<std::int32_t>());
    file.secondary = SystemOfKind(reader.Read<std::int32_t>());
    const auto count = reader.Read<std::uint32_t>();
    // Tested before memory is reserved, so that a damaged count cannot ask for a huge block: 1000
    // points need at least 44000 bytes.
    if (!reader.CanHold(count, smallestRecord))
        return {};
    file.points.reserve(count);
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::string_view name = reader.ReadFixedText(reader.Read<std::uint32_t>());
        const CQvPoint2 first = ReadPair(reader);
        const CQvPoint2 second = ReadPair(reader);
        // Still needed after the test of the count, because names make records longer than the
        // smallest one.
        if (!reader.IsValid() || !AreCoordinates({first.x, first.y, second.x, second.y}))
            return {};
        file.points.push_back({std::string(name), first, second});
    }
    return file;
}

// Changes the point only on success.
CQvError Transform(CQvPoint2& point, const PointTransformation& transformation)
{
    const auto moved = transformation(point);
    if (moved.IsError())
        return CQvError(moved.error).SetErrFileAndLine();
    point = moved.value;
    return {};
}

// Points of a file that was made for another target go on to the target in use.
CQvError MoveToTarget(CommonPointFile& file, const HausbrandtUse& use)
{
    // `between` is optional; without it only files made for the target in use can be read.
    if (!use.between)
        return Failure(textUnsupportedSecondary);
    const auto onward = use.between(file.secondary, use.target);
    if (onward.IsError())
        return CQvError(onward.error).SetErrFileAndLine();
    for (CommonPoint& point : file.points) {
        if (CQvError error = Transform(point.second, onward.value); error.IsError())
            return error;
        // Without a primary system the first pairs are still source coordinates, which
        // ParseCommonPoints takes to the target itself. With one they are computed coordinates in
        // the file's secondary system and have to move along with the second pairs.
        if (file.primary.empty())
            continue;
        if (CQvError error = Transform(point.first, onward.value); error.IsError())
            return error;
    }
    return {};
}

Result<CQvHausbrandt> ParseCommonPoints(ByteReader reader, std::string_view fileName, const HausbrandtUse& use)
{
    auto file = ReadCommonPoints(reader);
    if (!file)
        return Failure(textBrokenFormat);
    if (!file->primary.empty() && file->primary != use.source)
        return Failure(textOtherPrimary, {fileName, file->primary, use.source});
    if (file->secondary.empty())
        return Failure(textUnsupportedSecondary);

    // A file made for the way back holds the points of a local target first.
    const bool reversed = file->primary.empty() && use.targetIsLocal && file->secondary == use.source;
    // A reversed file has its known points in the local target already, so nothing is to be moved.
    if (!reversed && file->secondary != use.target)
        if (CQvError error = MoveToTarget(*file, use); error.IsError())
            return error;

    Params params;
    params.reserve(file->points.size());
    for (CommonPoint& point : file->points) {
        const CQvPoint2 known = reversed ? point.first : point.second;
        CQvPoint2 computed = reversed ? point.second : point.first;
        // With a primary system the file brings computed coordinates; otherwise they are computed
        // here from the source coordinates, in a reversed file from the second pair.
        if (file->primary.empty())
            if (CQvError error = Transform(computed, use.transform); error.IsError())
                return error;
        // Added to the computed coordinates, the correction gives the known ones: known 100.05 and
        // computed 100.02 give 0.03.
        params.push_back({known, {known.x - computed.x, known.y - computed.y}, std::move(point.name)});
    }
    return CQvHausbrandt(std::move(params));
}

} // namespace

Result<CQvHausbrandt> LoadHausbrandtFile(std::string_view fileName, const HausbrandtUse& use)
{
    const std::filesystem::path path = ResolvePath(fileName, DataFolder());
    std::string bytes;
    if (ReadWholeFile(path, bytes).IsError())
        return CQvError(FilledText(3200, path)).SetErrFileAndLine();
    // The points hold copies of their names, so the result may outlive `bytes`.
    return ParseHausbrandtFile(bytes, TextFromPath(path), use);
}

Result<CQvHausbrandt> ParseHausbrandtFile(std::string_view bytes, std::string_view fileName, const HausbrandtUse& use)
{
    // Either parser gets a copy of the reader that stands at the first byte, which is why
    // ParseReadyCorrections skips the magic itself.
    const ByteReader reader(bytes);
    return bytes.starts_with(Magic) ? ParseReadyCorrections(reader, fileName, use)
                                    : ParseCommonPoints(reader, fileName, use);
}

// Converts an 80-bit extended real: 64 bits with an explicit leading one, and a sign bit above 15
// bits of exponent. Significand 2^63 with 0x3FFF gives 2^63 * 2^(16383 - 16446) = 1, with 0xBFFF
// it gives -1.
double ExtendedToDouble(std::uint64_t significand, std::uint16_t signAndExponent)
{
    constexpr int bias = 16383 + 63;
    // The cast rounds to the 53 bits of a double. An exponent too large for a double gives
    // infinity, which AreCoordinates then refuses.
    const double size = std::ldexp(static_cast<double>(significand), (signAndExponent & 0x7FFF) - bias);
    return signAndExponent & 0x8000 ? -size : size;
}

} // namespace qv
