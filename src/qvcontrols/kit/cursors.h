// The wait cursor while something lasts, and the usual cursor while the user is asked something meanwhile.
#pragma once

#include <QCursor>

#include <vector>

// May be nested; the wait cursor stays until the outermost one ends.
class CQvWaitCursor
{
public:
    CQvWaitCursor();
    ~CQvWaitCursor();
    CQvWaitCursor(const CQvWaitCursor&) = delete;
    CQvWaitCursor& operator=(const CQvWaitCursor&) = delete;
};

namespace qv {

class NormalCursor
{
public:
    NormalCursor();
    ~NormalCursor();
    NormalCursor(const NormalCursor&) = delete;
    NormalCursor& operator=(const NormalCursor&) = delete;

private:
    std::vector<QCursor> suspended_;
};

} // namespace qv
