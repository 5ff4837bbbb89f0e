/*
 * Checks what an import does to the data of the job itself, apart from its objects. The job is
 * saved, given other data, and the file is then imported into the same database, which so plays
 * both colleague and receiver. What the job already has stays; the file fills in an empty place
 * and adds towns and streets.
 */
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
    // An empty list gives an empty city, so one comparison covers both cases.
    const auto place = [&] {
        const JobData& job = database.GetJob();
        return std::vector{job.cadastralUnit, job.cadastralPrecinct, job.cadastralSheet,
                           job.addresses.empty() ? std::string() : job.addresses.back().city};
    };
    for (const char* name : {"job.pqv", "job.wsd"}) {
        const std::filesystem::path file = folder / name;
        setPlace("141201_2", "0007", "AR_2", "Borek");
        ASSERT_FALSE(qv::SaveJobFile(database, file, {}, host).IsError());
        // The empty sheet must stay empty although the file has AR_2, because the job has a unit
        // and precinct of its own.
        setPlace("141201_1", "0001", "", "Wzorcowo");
        ASSERT_FALSE(qv::ImportFile(database, file, host).IsError());
        EXPECT_THAT(place(), ElementsAre("141201_1", "0001", "", "Wzorcowo")) << name;
        setPlace("", "", "", "");
        ASSERT_FALSE(qv::ImportFile(database, file, host).IsError());
        // A .wsd brings the unit, precinct and sheet but no addresses.
        const bool hasAddresses = file.extension() == ".pqv";
        EXPECT_THAT(place(), ElementsAre("141201_2", "0007", "AR_2", hasAddresses ? "Borek" : "")) << name;
    }
}

// The centre's addition has a new village, a colleague's file an older list.
TEST_F(JobTest, AnImportAddsPlacesAndStreetsAndTakesNoneAway)
{
    const auto setAddresses = [&](std::vector<CCityStreetsDictionary> addresses) {
        database.EditJob([&](JobData& job) { job.addresses = std::move(addresses); });
    };
    setAddresses(
        {{"Borek", "", {"Leśna"_pl}}, {"Wzorcowo", "gmina A", {"Nowa"}}, {"Wzorcowo", "", {"POLNA", "Krótka"_pl}}});
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "addition.pqv", {}, host).IsError());
    setAddresses({{"Wzorcowo", "", {"Polna", "Szkolna"}}});
    ASSERT_FALSE(qv::ImportFile(database, folder / "addition.pqv", host).IsError());
    std::vector<std::string> lines;
    for (const CCityStreetsDictionary& place : database.GetJob().addresses) {
        lines.push_back(place.city + place.secondText);
        lines.insert(lines.end(), place.streets.begin(), place.streets.end());
    }
    // Wzorcowo with gmina A is a place of its own, as the second text counts too. POLNA matches
    // Polna despite the case and is not added; Krótka is new and goes behind Szkolna, which the
    // file lacks.
    EXPECT_THAT(lines, ElementsAre("Borek", "Leśna"_pl, "Wzorcowogmina A", "Nowa", "Wzorcowo", "Polna", "Szkolna",
                                   "Krótka"_pl));
}
