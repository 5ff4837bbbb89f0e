// What a list and an editor over one of its cells tell each other.
#pragma once

#include <string>

struct CellEdit
{
    enum End
    {
        Editing = 0,
        Cancelled = 1,
        Accepted = 2,
        AcceptedByTab = 3, // the user wants to go on with the next cell
        AcceptedByBackTab = 4,
        AcceptedByUp = 5, // ... or with the same one of the row above or below
        AcceptedByDown = 6,
        AcceptedForButton = 7, // which is about to act on the rows
        AcceptedByLeaving = 8  // the user is elsewhere already
    };

    int row = -1;
    int column = -1;
    std::string text = {};
    // The chosen one of the offered texts; -1 when the text was typed or nothing was chosen.
    int comboIndex = -1;
    End end = Editing;

    bool IsAccepted() const { return end >= Accepted; }
};

struct CellPlace
{
    int row = 0;
    int column = 0;
};

// What may be typed; an empty text always passes.
enum class CellType
{
    Text = 0,
    Integer = 1,
    Real = 2
};

struct CellEditText
{
    std::string text = {};
    bool caretAtEnd = false; // else the whole text is selected, so that typing replaces it
};
