#include "core/exchange/jobafterimport.h"
#include "jobfixture.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

// Whoever imports a colleague's file goes on where he was.
TEST_F(JobTest, AnImportBringsOnlyWhatTheJobLacks)
{
    const auto setPlace = [&](const char* unit, const char* precinct, const char* sheet, const char* city) {
        JobData job = database.GetJob();
        job.cadastralUnit = unit;
        job.cadastralPrecinct = precinct;
        job.cadastralSheet = sheet;
        job.addresses.clear();
        if (*city)
            job.addresses = {{city, "", {"Polna"}}};
        database.SetJob(job);
    };
    const auto place = [&] {
        const JobData& job = database.GetJob();
        return std::vector{job.cadastralUnit, job.cadastralPrecinct, job.cadastralSheet,
                           job.addresses.empty() ? std::string() : job.addresses.front().city};
    };
    for (const char* name : {"job.pqv", "job.wsd"}) {
        const std::filesystem::path file = folder / name;
        setPlace("141201_2", "0007", "AR_2", "Borek");
        ASSERT_FALSE(qv::SaveJobFile(database, file, {}, host).IsError());
        setPlace("141201_1", "0001", "", "Wzorcowo");
        ASSERT_FALSE(qv::ImportFile(database, file, host).IsError());
        EXPECT_THAT(place(), ElementsAre("141201_1", "0001", "", "Wzorcowo")) << name;
        setPlace("", "", "", "");
        ASSERT_FALSE(qv::ImportFile(database, file, host).IsError());
        const bool hasAddresses = file.extension() == ".pqv";
        EXPECT_THAT(place(), ElementsAre("141201_2", "0007", "AR_2", hasAddresses ? "Borek" : "")) << name;
    }
}
