// What a documentation centre sends when its objects have changed.
#pragma once

#include "jobfixture.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

// The number of an object, placed by hand.
inline DESCPLACESTC LabelAt(const CGDatabase& database, const CQvPoint2& place)
{
    DESCPLACESTC label;
    label.scaleName = database.Texts().Add("NMW500");
    label.key = database.Texts().Add("_number");
    label.position = place;
    return label;
}

// All objects of the centre; whoever reads them finds by their versions which ones are new. `deleted` are lines of
// identifiers.
inline void WriteUpdateFile(CGDatabase& centre, const std::filesystem::path& path, const std::string& time,
                            const std::string& deleted = {})
{
    JobData job = centre.GetJob();
    job.lastExport = CQvDateTime(time);
    job.lastUpdate = {};
    centre.SetJob(job);
    qv::SilentHost host;
    ASSERT_FALSE(qv::SaveJobFile(centre, path, {.keepBackup = false}, host).IsError());
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(path, text).IsError());
    text.resize(text.rfind(qv::ChecksumMarker));
    std::erase(text, '\r'); // comes back with the seal
    const std::string mark = "AktualizacjaRóżnicowa=0"_pl;
    ASSERT_NE(text.find(mark), text.npos);
    text.replace(text.find(mark), mark.size(), "AktualizacjaRóżnicowa=1"_pl);
    text.insert(text.find("[OBIEKTY]"), "[SKASOWANE]\n" + deleted + "\n");
    qv::ChecksummedFile sealed(path);
    ASSERT_FALSE(sealed.Open().IsError());
    sealed.Write(text);
    ASSERT_FALSE(sealed.Commit().IsError());
}
