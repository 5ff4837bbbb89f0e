/*
 * Builds correction files byte by byte, parses them and checks the points and corrections found.
 * One layout holds ready corrections; the other holds pairs of coordinates, from which a
 * correction is computed as the known place minus the transformed one. Simple shifts stand in for
 * real transformations, so the results can be worked out by hand, and the last test goes the whole
 * way from a file on disk to a corrected transformation. A separate test covers how corrections
 * spread to the points around them.
 */
#include "qvcommon/files/safefile.h"
#include "qvcommon/ucs/hausbrandtfile.h"
#include "qvcommon/ucs/qvglobaltransformation.h"

#include <cstring>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

// The bytes keep the order of the machine, lowest first on x86.
template <typename Number>
std::string Bytes(Number value)
{
    std::string bytes(sizeof value, '\0');
    std::memcpy(bytes.data(), &value, sizeof value);
    return bytes;
}

// Pads with zero bytes to a fixed width, and would cut a longer text.
std::string Field(std::string text, std::size_t width)
{
    text.resize(width, '\0');
    return text;
}

// A whole number as a ten-byte real.
std::string Extended(std::int64_t value)
{
    // The format keeps its leading one in the top bit, so the number is shifted up until that bit
    // is set and the exponent falls by one each time. For 10 that takes 60 shifts and leaves 16383
    // + 3, since 10 is 1.25 * 2^3. Zero skips the loop and keeps both parts zero.
    std::uint64_t significand = static_cast<std::uint64_t>(std::abs(value));
    std::uint16_t exponent = significand ? 16383 + 63 : 0;
    while (significand && !(significand >> 63)) {
        significand <<= 1;
        --exponent;
    }
    // Eight bytes of significand come first, then two bytes whose top bit is the sign.
    return Bytes(significand) + Bytes(static_cast<std::uint16_t>(exponent | (value < 0 ? 0x8000 : 0)));
}

std::string ReadyFile(std::uint16_t version, const std::string& source, const std::string& target)
{
    // The length 13 is given because the mark ends in a zero byte, which a constructor from a
    // plain C string would drop. The whole header takes 207 bytes.
    return std::string("$PLANORIS V$\0", 13) + Bytes(version) + Field("text", 128) + Field(source, 32) +
           Field(target, 32);
}

std::string ReadyRecord(const std::string& name, double x, double y, double dx, double dy)
{
    // One record takes 32 + 4 * 8 = 64 bytes.
    return Field(name, 32) + Bytes(x) + Bytes(y) + Bytes(dx) + Bytes(dy);
}

struct Pairs
{
    std::int64_t x1, y1, x2, y2;
};

std::string CommonPointFile(std::int32_t primary, std::int32_t secondary, const std::vector<Pairs>& points)
{
    // Texts carry their length in front in four bytes, unlike the padded fields of the other
    // layout. The count of points comes last in the header.
    std::string file = Bytes(std::uint32_t(3)) + "abc" + Bytes(primary) + Bytes(secondary) +
                       Bytes(static_cast<std::uint32_t>(points.size()));
    for (const Pairs& p : points)
        file += Bytes(std::uint32_t(2)) + "P1" + Extended(p.x1) + Extended(p.y1) + Extended(p.x2) + Extended(p.y2);
    return file;
}

// Transformations that can be followed by eye: each one shifts by whole metres.
qv::PointTransformation Shift(double x, double y)
{
    return [=](const CQvPoint2& point) -> qv::Result<CQvPoint2> { return CQvPoint2{point.x + x, point.y + y}; };
}

qv::HausbrandtUse Use(std::string_view source, std::string_view target, bool local = false)
{
    qv::HausbrandtUse use;
    use.source = source;
    use.target = target;
    use.targetIsLocal = local;
    use.transform = Shift(100, 200);
    return use;
}

// A failed ASSERT leaves only this helper, so the calling test goes on with its next case.
void ExpectPoint(const qv::Result<CQvHausbrandt>& result, CQvPoint2 point, CQvPoint2 correction)
{
    ASSERT_FALSE(result.IsError()) << result.error.GetMessage();
    ASSERT_EQ(result.value.GetParams().size(), 1u);
    // Exact comparison works because the samples are whole numbers and halves, which doubles hold
    // without rounding.
    EXPECT_EQ(result.value.GetParams()[0].point, point);
    EXPECT_EQ(result.value.GetParams()[0].correction, correction);
    EXPECT_EQ(result.value.GetParams()[0].name, "P1");
}

} // namespace

TEST(Hausbrandt, SpreadsCorrectionsByDistance)
{
    const QvPoints2 points{{0, 0}, {0, 1000}};
    const QvPoints2 corrections{{0.1, 0.2}, {0.3, -0.2}};
    const CQvHausbrandt hausbrandt(points, corrections);
    const auto near = [](CQvPoint2 found, CQvPoint2 expected) {
        EXPECT_NEAR(found.x, expected.x, 1e-7);
        EXPECT_NEAR(found.y, expected.y, 1e-7);
    };
    // At a common point the distance is zero, where a weight by inverse distance has no value, so
    // the point's own correction has to be taken.
    near(hausbrandt.HausbrandtProcedure({0, 0}), {0.1, 0.2});
    // Both points are equally far, so the corrections are averaged: (0.1 + 0.3) / 2 = 0.2 and (0.2
    // - 0.2) / 2 = 0. Weights fall with the square of the distance, as the next case shows with 4
    // to 1.
    near(hausbrandt.HausbrandtProcedure({700, 500}), {700.2, 500});
    // Twice as far from the second point: four fifths of the first correction.
    near(hausbrandt.HausbrandtProcedure({0, 1000. / 3}), {0.14, 1000. / 3 + 0.12});
    // A single point gives its full correction at any distance, and without points nothing moves.
    near(CQvHausbrandt(std::span(points).first(1), corrections).HausbrandtProcedure({9e5, 7}), {9e5 + 0.1, 7.2});
    EXPECT_EQ(CQvHausbrandt().HausbrandtProcedure({1, 2}), (CQvPoint2{1, 2}));

    // The call for many points must agree exactly with the call for one, and a null point in the
    // middle stays null without disturbing the others.
    QvPoints2 many(1000, {700, 500});
    many[500].SetNull();
    hausbrandt.HausbrandtProcedure(many);
    EXPECT_EQ(many[999], hausbrandt.HausbrandtProcedure({700, 500}));
    EXPECT_TRUE(many[500].IsNull());
}

TEST(HausbrandtFile, ReadyCorrections)
{
    const auto use = Use("2000_18", "1965_1");
    const std::string file = ReadyFile(1, "2000_18", "1965_1") + ReadyRecord("P1", 10, 20, 0.5, -0.5);
    ExpectPoint(qv::ParseHausbrandtFile(file, "f", use), {10, 20}, {0.5, -0.5});
    // A header without records is a valid file with no corrections.
    EXPECT_TRUE(qv::ParseHausbrandtFile(ReadyFile(1, "2000_18", "1965_1"), "f", use).value.IsEmpty());

    EXPECT_TRUE(qv::ParseHausbrandtFile(ReadyFile(2, "2000_18", "1965_1"), "f", use).IsError());
    EXPECT_TRUE(qv::ParseHausbrandtFile(ReadyFile(1, "2000_21", "1965_1"), "f", use).IsError());
    EXPECT_TRUE(qv::ParseHausbrandtFile(ReadyFile(1, "2000_18", "1965_2"), "f", use).IsError());
    // The file is cut at every possible length. The one left out removes the whole 64-byte record
    // and leaves the valid empty file tested above.
    for (std::size_t length = 0; length < file.size(); ++length)
        if (length != file.size() - 64) {
            EXPECT_TRUE(qv::ParseHausbrandtFile(file.substr(0, length), "f", use).IsError()) << length;
        }
}

TEST(HausbrandtFile, CommonPoints)
{
    // The file names its systems by these numbers, and 0 leaves the primary system open.
    constexpr int unknown = 0, kind1965_1 = 1, kind2000_15 = 6, kind1992 = 10;
    // The cases below end in the same correction (3, 4) by different ways. Stored side by side it
    // is 13 - 10 and 24 - 20. From source coordinates, (10, 20) is first shifted to (110, 220) and
    // then taken from (113, 224). For a local target the two columns swap roles.
    const auto parse = [](const std::string& file, const qv::HausbrandtUse& use) {
        return qv::ParseHausbrandtFile(file, "f", use);
    };
    // Coordinates computed in the secondary system stand beside the known ones.
    ExpectPoint(parse(CommonPointFile(kind2000_15, kind1992, {{10, 20, 13, 24}}), Use("2000_15", "1992")), {13, 24},
                {3, 4});
    // Source coordinates, to be transformed.
    ExpectPoint(parse(CommonPointFile(unknown, kind1992, {{10, 20, 113, 224}}), Use("OPM", "1992")), {113, 224},
                {3, 4});
    // Made for the way back to a local system.
    ExpectPoint(parse(CommonPointFile(unknown, kind1992, {{113, 224, 10, 20}}), Use("1992", "OPM", true)), {113, 224},
                {3, 4});
    // Made for another target.
    auto onward = Use("2000_15", "1965_1");
    const std::string other = CommonPointFile(kind2000_15, kind1992, {{10, 20, 13, 24}});
    // The file leads to 1992, so without a way on from there it cannot serve 1965_1.
    EXPECT_TRUE(parse(other, onward).IsError());
    // Supplies the missing step from the file's target to the wanted one. The point moves along
    // from 13 to 1013, while the correction stays (3, 4).
    onward.between = [](std::string_view from, std::string_view to) -> qv::Result<qv::PointTransformation> {
        EXPECT_EQ(from, "1992");
        EXPECT_EQ(to, "1965_1");
        return Shift(1000, 0);
    };
    ExpectPoint(parse(other, onward), {1013, 24}, {3, 4});

    // Here the source does not match the file, and in the next case the system number is not a
    // known one.
    EXPECT_TRUE(parse(other, Use("1992", "1965_1")).IsError());
    EXPECT_TRUE(parse(CommonPointFile(kind1965_1, 11, {}), Use("1965_1", "1992")).IsError());
    for (std::size_t length = 0; length < other.size(); ++length)
        EXPECT_TRUE(parse(other.substr(0, length), Use("2000_15", "1992")).IsError()) << length;
    // A count that the file cannot hold must not take memory.
    std::string huge = CommonPointFile(kind2000_15, kind1992, {});
    // With no points the count is the last four bytes, and this makes it 4294967295.
    huge.replace(huge.size() - 4, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_TRUE(parse(huge, Use("2000_15", "1992")).IsError());
}

TEST(HausbrandtFile, TenByteReals)
{
    // The significand counts as a number from 1 up to 2, and the exponent 0x3FFF means a power of
    // zero. So 0xC000000000000000 is 1.5, and the exponent 0x4000 doubles it to 3.
    EXPECT_EQ(qv::ExtendedToDouble(0x8000000000000000, 0x3FFF), 1);
    EXPECT_EQ(qv::ExtendedToDouble(0x8000000000000000, 0xBFFF), -1);
    EXPECT_EQ(qv::ExtendedToDouble(0xC000000000000000, 0x4000), 3);
    EXPECT_EQ(qv::ExtendedToDouble(0, 0), 0);
}

TEST(HausbrandtFile, ServesATransformation)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "qv_hausbrandt_test";
    std::filesystem::create_directories(folder);
    const std::filesystem::path file = folder / "points.par";
    // One point whose known place in the target differs from the computed one.
    const CQvUcs source = CQvUcs::GetQvUcs("2000_18").value;
    const CQvUcs target = CQvUcs::GetQvUcs("1992").value;
    // The primary system is written as 0, so the stored source coordinates have to go through the
    // transformation before they can be compared.
    ASSERT_FALSE(qv::WriteWholeFile(file, CommonPointFile(0, 10, {{5800000, 6500000, 496000, 431000}})).IsError());

    CQvGlobalTransformation transformation;
    // The transformation is set twice. Loading needs it without corrections to compute the
    // differences, and the second call adds the corrections found.
    ASSERT_FALSE(transformation.SetTransParam("2000_18-1992", source, target).IsError());
    const auto hausbrandt = qv::LoadHausbrandtFile(file.string(), transformation, source, target);
    ASSERT_FALSE(hausbrandt.IsError()) << hausbrandt.error.GetMessage();
    ASSERT_FALSE(transformation.SetTransParam("2000_18-1992", source, target, {}, hausbrandt.value).IsError());
    const CQvPoint2 moved = transformation.TransXY({5800000, 6500000}).value;
    EXPECT_NEAR(moved.x, 496000, 1e-6);
    EXPECT_NEAR(moved.y, 431000, 1e-6);
    // A missing correction file is an error here.
    EXPECT_TRUE(qv::LoadHausbrandtFile((folder / "none").string(), transformation, source, target).IsError());

    ASSERT_FALSE(
        qv::WriteWholeFile(folder / "Ucs.ini", "[HAUSBRANDT.a-b]\r\nCity=city.par\r\nTown=town.par\r\n").IsError());
    // The section is chosen by the name of the transformation, with the key as the user's name and
    // the value as the file. Direction counts: "b-a" finds nothing.
    const auto list = CQvHausbrandt::LoadParamFileArr(folder / "Ucs.ini", "a-b");
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[1].userName, "Town");
    EXPECT_EQ(list[1].fileName, "town.par");
    EXPECT_TRUE(CQvHausbrandt::LoadParamFileArr(folder / "Ucs.ini", "b-a").empty());
    std::filesystem::remove_all(folder);
}
