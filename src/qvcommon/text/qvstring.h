// The string class of the older interfaces. Copies share one buffer until one of them changes; a string belongs to
// one thread at a time, its copies may live in others. Everywhere else std::string is the text type.
#pragma once

#include "qvcommon/text/format.h"
#include "qvcommon/text/naturalorder.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/qvarray.h"

#include <compare>
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

class CQvString
{
public:
    using Index = std::ptrdiff_t;

    CQvString() = default;
    CQvString(const CQvString& other);
    CQvString(char character, Index count) { *this = std::string(ToSize(count), character); }
    CQvString(const char* text) { *this = text; } // null counts as an empty text everywhere
    CQvString(const char* text, Index length) { *this = std::string_view(text, ToSize(length)); }
    CQvString(std::string_view text) { *this = text; }
    CQvString(const std::string& text) { *this = std::string_view(text); }

    CQvString& operator=(const CQvString& other);
    CQvString& operator=(std::string_view text);
    CQvString& operator=(const std::string& text) { return *this = std::string_view(text); }
    CQvString& operator=(const char* text) { return *this = ViewOf(text); }
    CQvString& operator=(char character) { return *this = std::string_view(&character, 1); }
    CQvString& operator+=(std::string_view text);
    CQvString& operator+=(const std::string& text) { return *this += std::string_view(text); }
    CQvString& operator+=(const char* text) { return *this += ViewOf(text); }
    CQvString& operator+=(char character) { return *this += std::string_view(&character, 1); }
    CQvString& Append(int number) { return *this += std::to_string(number); }
    friend CQvString operator+(CQvString a, const CQvString& b) { return a += b.View(); }

    Index GetLength() const { return std::ssize(View()); }
    Index GetAllocLength() const;
    bool IsEmpty() const { return View().empty(); }
    char GetAt(Index index) const { return (*this)[index]; }
    // The length as index gives the closing zero.
    char operator[](Index index) const { return static_cast<const char*>(*this)[index]; }
    void SetAt(Index index, char character);
    operator const char*() const;
    operator std::string_view() const { return View(); }

    int Compare(const char* text) const;
    int CompareNoCase(const char* text) const;
    int Collate(const char* text) const;
    int CollateNoCase(const char* text) const;
    friend std::strong_ordering operator<=>(const CQvString& a, const CQvString& b) { return a.View() <=> b.View(); }
    friend bool operator==(const CQvString& a, const CQvString& b) { return a.View() == b.View(); }
    friend bool operator==(const CQvString& a, const char* b) { return a.View() == ViewOf(b); }

    // Places outside the text are moved to its nearest end.
    CQvString Mid(Index first) const { return Mid(first, GetLength()); }
    CQvString Mid(Index first, Index count) const;
    CQvString Left(Index count) const { return Mid(0, count); }
    CQvString Right(Index count) const { return Mid(GetLength() - static_cast<Index>(ToSize(count))); }
    CQvString SpanIncluding(const char* set) const;
    CQvString SpanExcluding(const char* set) const;

    // -1 when nothing is found.
    Index Find(char character, Index start = 0) const;
    Index Find(const char* text, Index start = 0) const;
    Index ReverseFind(char character) const;
    Index QvReverseFind(char character) const; // passes over those behind a backslash
    Index FindOneOf(const char* set) const;

    void MakeUpper();
    void MakeLower();
    void MakeReverse();
    // These return how many were found.
    Index Replace(char old, char replacement);
    Index Replace(const char* old, const char* replacement);
    Index Remove(char character);
    // Returns the new length.
    Index Insert(Index index, const char* text);
    Index Insert(Index index, char character);
    // Returns the length that the text had before.
    Index Delete(Index index, Index count = 1);
    void TrimLeft(const char* set = " \t\n\v\f\r");
    void TrimLeft(char character) { TrimLeft(std::string(1, character).c_str()); }
    void TrimRight(const char* set = " \t\n\v\f\r");
    void TrimRight(char character) { TrimRight(std::string(1, character).c_str()); }
    void Empty() { *this = std::string_view(); }

    template <typename... Values>
    bool Format(std::string_view pattern, const Values&... values)
    {
        *this = qv::Format(pattern, values...);
        return true;
    }
    template <typename... Values>
    bool FormatMessageA(std::string_view pattern, const Values&... values)
    {
        *this = qv::FormatInserts(pattern, values...);
        return !IsEmpty();
    }

    // Room for `minLength` characters to write into; the text keeps its length until ReleaseBuffer gives the new one.
    char* GetBuffer(Index minLength);
    char* GetBufferSetLength(Index length);
    void ReleaseBuffer(Index length = -1); // -1: up to the closing zero
    void FreeExtra();
    // Between the two calls copies get a buffer of their own.
    char* LockBuffer();
    void UnlockBuffer();

    // See qv::Tokenizer. Each string remembers where its next token begins; `restart` goes back to the beginning.
    bool StrTok(char delim, CQvString& token, bool restart, bool trim, char end = 0);
    bool StrTokQuot(char delim, CQvString& token, bool restart, bool trim, char end = 0);
    bool StrTokEscape(char delim, CQvString& token, bool restart, bool trim);
    CQvString GetNumWord(int n, char delim);

    static int CmpNumber(const char* a, const char* b);
    static int CmpNumber(const CQvString* a, const CQvString* b) { return CmpNumber(*a, *b); }
    static std::string QuotStr(const char* text) { return ::QuotStr(ViewOf(text)); }
    static std::string UnQuotStr(const char* text) { return ::UnQuotStr(ViewOf(text)); }
    static std::string EscapeDelimiterStr(const char* text, char delim);
    static std::string UnEscapeDelimiterStr(const char* text, char delim);
    static CQvString Convert2FileName(const char* text) { return ::Convert2FileName(ViewOf(text)); }
    CQvString SQLStr() const { return ::SQLStr(View()); }
    CQvString SQLEqStr() const { return ::SQLEqStr(View()); }

private:
    struct Block
    {
        std::string characters; // longer than the text while somebody writes into the buffer
        std::size_t length = 0;
        bool locked = false;
    };

    static std::string_view ViewOf(const char* text) { return text ? std::string_view(text) : std::string_view(); }
    static std::size_t ToSize(Index count) { return count > 0 ? static_cast<std::size_t>(count) : 0; }
    std::string_view View() const;
    bool IsLocked() const { return block_ && block_->locked; }
    template <typename Change>
    void Edit(Change change);
    template <typename Next>
    bool TakeToken(CQvString& token, bool restart, Next next);

    std::shared_ptr<Block> block_; // none for an empty text
    std::size_t tokenPosition_ = 0;
};

using CQvStringArray = CQvArray<CQvString>;

// Appends the fields of a line (see the other form) and returns the new size of the list.
std::ptrdiff_t ParseStringParams(std::string_view text, CQvStringArray& out, char delim = ',');
