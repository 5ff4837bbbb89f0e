// Small pictures for rows of codes and objects: what kind of code it is, and the state of the object.
#pragma once

#include <QIcon>

#include <optional>
#include <string_view>

class CQvCodeImageList
{
public:
    // Bits of the code's own flags that change its picture.
    enum CodeFlags
    {
        SecondSet = 0x20000,
        WithCross = 0x100
    };

    // The kinds, flags and states are the numbers of the code register and of the object database. The state also
    // shows whether the second identifier is the first one.
    static int GetCodeImageIndex(int kind, int flags, int status, std::optional<std::string_view> first = {},
                                 std::optional<std::string_view> second = {}, bool withLetterZ = false);
    // No icon for an index outside the set.
    static QIcon GetCodeIcon(int index);

    static constexpr int GetInvalideCodeImageIndex() { return 121; }
    static constexpr int GetEmptyImageIndex() { return 122; }
    // Lists may number their own pictures from here on.
    static constexpr int GetUserIconOffset() { return 123; }
};
