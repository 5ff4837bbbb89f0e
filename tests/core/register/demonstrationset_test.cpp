// The code set that every new user sees first.
#include "registerfixture.h"

TEST(DemonstrationSet, LoadsWithoutAMessageInEveryScale)
{
    LoudHost host;
    const auto loaded = CGCodeRegister::Load(DemonstrationRegister(), {}, host);
    ASSERT_EQ(loaded.error.GetMessageExt(), "");
    CGCodeRegister& codes = *loaded.value;
    for (int scale = 1; scale <= 32; scale *= 2)
        EXPECT_EQ(codes.SetMapScale(scale, 2).GetMessageExt(), "") << scale;

    const CODESTC* parcel = codes.GetCodeByName("gesdzi");
    ASSERT_TRUE(parcel);
    EXPECT_EQ(parcel, codes.GetCodeByNumber(parcel->number));
    EXPECT_EQ(parcel->table->category->name, "EGiB");
    EXPECT_TRUE(codes.GetVertexPointCode());
    EXPECT_EQ(host.messages, 0);
}
