#include "core/exchange/jobafterimport.h"

JobData qv::JobAfterImport(JobData own, const JobData& ofFile)
{
    if (own.ucs.GetName().empty())
        own.ucs = ofFile.ucs;
    if (own.cadastralUnit.empty() && own.cadastralPrecinct.empty() && own.cadastralSheet.empty()) {
        own.cadastralUnit = ofFile.cadastralUnit;
        own.cadastralPrecinct = ofFile.cadastralPrecinct;
        own.cadastralSheet = ofFile.cadastralSheet;
    }
    if (own.addresses.empty())
        own.addresses = ofFile.addresses;
    return own;
}
