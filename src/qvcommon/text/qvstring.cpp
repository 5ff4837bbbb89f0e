/*
 * Implements a string whose copies share a counted block until one of them changes. Reading goes
 * through View, which sees only the first `length` characters of the block; changes go through
 * Edit, which first gives the string a block of its own. GetBuffer lets the caller write into the
 * block directly, and ReleaseBuffer must follow to set the new length. A locked block is never
 * shared, so copying such a string copies its characters. The StrTok methods run qv::Tokenizer
 * from a position that is kept in the string and not in the block.
 */
#include "qvcommon/text/qvstring.h"

#include "qvcommon/text/polish.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace {

template <typename Ordering>
int Sign(Ordering order)
{
    return order < 0 ? -1 : order > 0;
}

// Turns npos into the -1 that the callers of the class expect.
CQvString::Index ToIndex(std::size_t found)
{
    return found == std::string_view::npos ? -1 : static_cast<CQvString::Index>(found);
}

} // namespace

std::string_view CQvString::View() const
{
    // The length comes from the block, because after GetBuffer the stored characters may be longer
    // than the text.
    return block_ ? std::string_view(block_->characters).substr(0, block_->length) : std::string_view();
}

CQvString::operator const char*() const
{
    return block_ ? block_->characters.c_str() : "";
}

// Runs a change on characters that no other string sees.
template <typename Change>
void CQvString::Edit(Change change)
{
    // The change may read from the shared block, as in a = a + a, so that one lives until the end.
    std::shared_ptr<Block> shared;
    // A block with one owner is changed in place and keeps its capacity; otherwise the text moves
    // to a new block, and the old one stays as the other strings see it.
    if (!block_ || block_.use_count() > 1) {
        shared = std::move(block_);
        block_ = std::make_shared<Block>();
        if (shared)
            block_->characters.assign(shared->characters, 0, block_->length = shared->length);
    } else {
        // Another thread may just have left the block: what it read must be over before this one writes.
        std::atomic_thread_fence(std::memory_order_acquire);
        // Cuts off the room left by GetBuffer, so the change sees the text alone. Whatever was
        // written beyond the old length is lost unless ReleaseBuffer came first.
        block_->characters.resize(block_->length);
    }
    change(block_->characters);
    block_->length = block_->characters.size();
}

CQvString::CQvString(const CQvString& other)
{
    if (other.IsLocked())
        *this = other.View();
    else
        block_ = other.block_;
}

CQvString& CQvString::operator=(const CQvString& other)
{
    // Strings that already share a block, or are both without one, stay untouched, and so does the
    // token position.
    if (block_ == other.block_)
        return *this;
    // A locked string keeps its own block and lock and takes over only the characters; a locked
    // source must not share its block.
    if (IsLocked() || other.IsLocked())
        return *this = other.View();
    block_ = other.block_;
    tokenPosition_ = 0;
    return *this;
}

CQvString& CQvString::operator=(std::string_view text)
{
    tokenPosition_ = 0;
    // An empty text needs no block, but a locked one has to stay, since the lock is stored in it.
    if (text.empty() && !IsLocked())
        block_.reset();
    else
        Edit([&](std::string& characters) { characters.assign(text); });
    return *this;
}

CQvString& CQvString::operator+=(std::string_view text)
{
    if (!text.empty())
        Edit([&](std::string& characters) { characters.append(text); });
    return *this;
}

CQvString::Index CQvString::GetAllocLength() const
{
    return block_ ? ToIndex(block_->characters.capacity()) : 0;
}

void CQvString::SetAt(Index index, char character)
{
    // A negative index turns into a huge one, so at() throws std::out_of_range for it as for any
    // place past the end.
    Edit([&](std::string& characters) { characters.at(static_cast<std::size_t>(index)) = character; });
}

int CQvString::Compare(const char* text) const
{
    return Sign(View() <=> ViewOf(text));
}
int CQvString::CompareNoCase(const char* text) const
{
    // Compares the byte values of the lowered texts, whereas CollateNoCase follows the Polish
    // alphabet.
    return Sign(qv::ToLower(View()) <=> qv::ToLower(ViewOf(text)));
}
int CQvString::Collate(const char* text) const
{
    return Sign(qv::Collate(View(), ViewOf(text)));
}
int CQvString::CollateNoCase(const char* text) const
{
    return Sign(qv::ComparePolish(View(), ViewOf(text)));
}

// A negative start counts as 0 without shortening the count: Mid(-2, 3) gives the first three
// characters. A start past the end gives an empty text.
CQvString CQvString::Mid(Index first, Index count) const
{
    const std::string_view text = View();
    return text.substr(std::min(ToSize(first), text.size()), ToSize(count));
}

CQvString CQvString::SpanIncluding(const char* set) const
{
    // When every character belongs to the set the search gives npos, and substr then returns the
    // whole text.
    return View().substr(0, View().find_first_not_of(ViewOf(set)));
}

CQvString CQvString::SpanExcluding(const char* set) const
{
    return View().substr(0, View().find_first_of(ViewOf(set)));
}

CQvString::Index CQvString::Find(char character, Index start) const
{
    return ToIndex(View().find(character, ToSize(start)));
}

CQvString::Index CQvString::Find(const char* text, Index start) const
{
    return ToIndex(View().find(ViewOf(text), ToSize(start)));
}

CQvString::Index CQvString::ReverseFind(char character) const
{
    return ToIndex(View().rfind(character));
}

CQvString::Index CQvString::QvReverseFind(char character) const
{
    const std::string_view text = View();
    std::size_t found = text.rfind(character);
    // The next search ends before the backslash. In a;b\;c the last ";" stands at 4 behind a
    // backslash, so a;b is searched and the result is 1.
    while (found != std::string_view::npos && found > 0 && text[found - 1] == '\\')
        found = text.substr(0, found - 1).rfind(character);
    return ToIndex(found);
}

CQvString::Index CQvString::FindOneOf(const char* set) const
{
    return ToIndex(View().find_first_of(ViewOf(set)));
}

void CQvString::MakeUpper()
{
    Edit([](std::string& characters) { characters = qv::ToUpper(characters); });
}

void CQvString::MakeLower()
{
    Edit([](std::string& characters) { characters = qv::ToLower(characters); });
}

void CQvString::MakeReverse()
{
    Edit([](std::string& characters) { std::ranges::reverse(characters); });
}

CQvString::Index CQvString::Replace(char old, char replacement)
{
    // Counting first means that a shared block is copied only when something will change.
    const Index count = old == replacement ? 0 : std::ranges::count(View(), old);
    if (count > 0)
        Edit([&](std::string& characters) { std::ranges::replace(characters, old, replacement); });
    return count;
}

CQvString::Index CQvString::Replace(const char* old, const char* replacement)
{
    // All three texts may lie in this string's own block, so the result is built completely before
    // Edit touches it.
    const std::string_view wanted = ViewOf(old), text = View();
    std::string result;
    Index count = 0;
    std::size_t done = 0;
    for (std::size_t found; !wanted.empty() && (found = text.find(wanted, done)) != std::string_view::npos; ++count) {
        result.append(text, done, found - done).append(ViewOf(replacement));
        // The search goes on behind the match, so matches do not overlap: replacing "aa" with "b"
        // in "aaa" gives "ba" and a count of 1.
        done = found + wanted.size();
    }
    result.append(text, done);
    if (count > 0)
        Edit([&](std::string& characters) { characters = std::move(result); });
    return count;
}

CQvString::Index CQvString::Remove(char character)
{
    const Index count = std::ranges::count(View(), character);
    if (count > 0)
        Edit([&](std::string& characters) { std::erase(characters, character); });
    return count;
}

CQvString::Index CQvString::Insert(Index index, const char* text)
{
    // A negative index inserts at the front and one past the end appends.
    if (!ViewOf(text).empty())
        Edit([&](std::string& characters) { characters.insert(std::min(ToSize(index), characters.size()), text); });
    return GetLength();
}

CQvString::Index CQvString::Insert(Index index, char character)
{
    // The character travels as a C string, so a zero character inserts nothing.
    return Insert(index, std::string(1, character).c_str());
}

CQvString::Index CQvString::Delete(Index index, Index count)
{
    const Index before = GetLength();
    // The test against the length keeps erase from throwing; a count that reaches past the end
    // removes the rest.
    if (count > 0 && index < before)
        Edit([&](std::string& characters) { characters.erase(ToSize(index), ToSize(count)); });
    return before;
}

void CQvString::TrimLeft(const char* set)
{
    // The trimmed view points into the characters being assigned, hence the temporary string.
    Edit([&](std::string& characters) { characters = std::string(qv::TrimLeft(characters, ViewOf(set))); });
}

void CQvString::TrimRight(const char* set)
{
    Edit([&](std::string& characters) { characters = std::string(qv::TrimRight(characters, ViewOf(set))); });
}

char* CQvString::GetBuffer(Index minLength)
{
    // The empty change secures an unshared block of exactly the text's length before it is
    // widened.
    Edit([](std::string&) {});
    block_->characters.resize(std::max(ToSize(minLength), block_->length));
    return block_->characters.data();
}

char* CQvString::GetBufferSetLength(Index length)
{
    GetBuffer(length);
    ReleaseBuffer(length);
    return block_->characters.data();
}

void CQvString::ReleaseBuffer(Index length)
{
    if (!block_)
        return;
    // A copy made since GetBuffer shares this block. Edit would carry over only the old length, so
    // the whole buffer is duplicated first.
    if (block_.use_count() > 1)
        block_ = std::make_shared<Block>(*block_);
    const std::size_t room = block_->characters.size();
    const std::size_t written = length < 0 ? std::strlen(block_->characters.c_str()) : ToSize(length);
    // The length cannot exceed the buffer. After GetBuffer(100) and the writing of "hello" with
    // its zero, the length becomes 5, and the empty Edit cuts the characters to match.
    block_->length = std::min(written, room);
    Edit([](std::string&) {});
}

void CQvString::FreeExtra()
{
    Edit([](std::string& characters) { characters.shrink_to_fit(); });
}

char* CQvString::LockBuffer()
{
    // GetBuffer makes the block unshared, which must hold before the lock is set.
    char* buffer = GetBuffer(0);
    block_->locked = true;
    return buffer;
}

void CQvString::UnlockBuffer()
{
    if (block_)
        block_->locked = false;
}

// Runs one step of a tokenizer from the remembered position, or from the beginning. Without a
// further token it empties `token` and returns false.
template <typename Next>
bool CQvString::TakeToken(CQvString& token, bool restart, Next next)
{
    const CQvString text = *this; // the token may be this string itself
    qv::Tokenizer tokenizer(text, restart ? 0 : tokenPosition_);
    const auto found = next(tokenizer);
    token = found ? std::string_view(*found) : std::string_view();
    // Stored after the assignment to the token, which resets the position to 0 when the token is
    // this string.
    tokenPosition_ = tokenizer.GetPosition();
    return found.has_value();
}

bool CQvString::StrTok(char delim, CQvString& token, bool restart, bool trim, char end)
{
    return TakeToken(token, restart, [&](qv::Tokenizer& tokenizer) { return tokenizer.StrTok(delim, trim, end); });
}

bool CQvString::StrTokQuot(char delim, CQvString& token, bool restart, bool trim, char end)
{
    return TakeToken(token, restart, [&](qv::Tokenizer& tokenizer) { return tokenizer.StrTokQuot(delim, trim, end); });
}

bool CQvString::StrTokEscape(char delim, CQvString& token, bool restart, bool trim)
{
    return TakeToken(token, restart, [&](qv::Tokenizer& tokenizer) { return tokenizer.StrTokEscape(delim, trim); });
}

// Words count from 1; for n below 1, or above the number of words, the result is empty. The calls
// move the position that StrTok continues from.
CQvString CQvString::GetNumWord(int n, char delim)
{
    CQvString word;
    for (int i = 0; i < n; ++i)
        if (!StrTok(delim, word, i == 0, true))
            break;
    return word;
}

int CQvString::CmpNumber(const char* a, const char* b)
{
    return Sign(::CmpNumber(ViewOf(a), ViewOf(b)));
}

std::string CQvString::EscapeDelimiterStr(const char* text, char delim)
{
    return ::EscapeDelimiterStr(ViewOf(text), delim);
}

std::string CQvString::UnEscapeDelimiterStr(const char* text, char delim)
{
    return ::UnEscapeDelimiterStr(ViewOf(text), delim);
}

std::ptrdiff_t ParseStringParams(std::string_view text, CQvStringArray& out, char delim)
{
    for (const std::string& field : ParseStringParams(text, delim))
        out.Add(field);
    return out.GetSize();
}
