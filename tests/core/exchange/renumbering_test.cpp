// The numbers of a file become those of the database, whatever is missing between them.
#include "core/exchange/pqf/renumbering.h"
#include "core/register/codes.h"

#include <gmock/gmock.h>

using testing::SizeIs;

TEST(RenumberObjects, KeepsTogetherWhatBelongsTogether)
{
    CODESTC pointCode, lineCode;
    pointCode.type = CodeType::Point;
    lineCode.type = CodeType::Line;
    const auto point = [](std::uint32_t index) { return OBJHANDLE(ObjectKind::Point, index); };
    const auto make = [](const CODESTC& code, OBJHANDLE inFile) {
        MapObject object(code);
        object.handle = inFile;
        return object;
    };
    MapObject unknown; // its code is not in the register
    unknown.handle = point(0);
    std::vector<MapObject> objects = {unknown,
                                      make(pointCode, point(1)),
                                      make(pointCode, point(2)),
                                      make(pointCode, point(3)),
                                      make(lineCode, {ObjectKind::Line, 0}),
                                      make(lineCode, {ObjectKind::Line, 1})};
    objects[2].original = point(3);
    objects[4].EditParts().visible = {{1, {}}, {0, {}}};
    objects[5].EditParts().visible = {{1, {}}, {2, {}}};
    objects[5].EditParts().relations = {{nullptr, point(2), false}, {nullptr, point(0), false}};

    const std::vector<MapObject> leftOut = qv::RenumberObjects(objects);
    // The unknown point is not reported; what comes back is the line that lost its corner, still
    // numbered as in the file.
    ASSERT_THAT(leftOut, SizeIs(1));
    EXPECT_EQ(leftOut[0].handle, OBJHANDLE(ObjectKind::Line, 0));
    ASSERT_THAT(objects, SizeIs(4));
    EXPECT_EQ(objects[1].handle, point(1));
    EXPECT_EQ(objects[1].original, point(2));
    EXPECT_EQ(objects[2].handle, point(2));
    EXPECT_EQ(objects[3].handle, OBJHANDLE(ObjectKind::Line, 0));
    const PartsView parts = objects[3].Parts();
    EXPECT_EQ(parts.visible[1].point, 1u);
    // The relation to point 0 is dropped; the one to point 2 now leads to point 1.
    ASSERT_THAT(parts.relations, SizeIs(1));
    EXPECT_EQ(parts.relations[0].other, point(1));
}
