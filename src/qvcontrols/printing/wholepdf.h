// Lets a printer write its PDF file aside. Nobody tells a printer of a full disk, so what it wrote is looked at before
// it takes the place of the file that is there.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QString>

#include <filesystem>

class QPrinter;

namespace qv {

class WholePdf
{
public:
    // The printer gets its file name back at the end.
    explicit WholePdf(QPrinter& printer);
    ~WholePdf();
    WholePdf(const WholePdf&) = delete;
    WholePdf& operator=(const WholePdf&) = delete;

    CQvError Open();
    CQvError Commit();

private:
    QPrinter& printer_;
    QString target_;
    std::filesystem::path aside_;
};

// Begins and ends as such a file does, with nothing missing between.
bool IsWholePdf(const std::filesystem::path& file);

} // namespace qv
