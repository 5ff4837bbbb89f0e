// What is read from a data file of a network, written and read again must stay the same; and it can be prepared for the
// computation, or the fault is named.
#include "core/network/networkfile.h"
#include "core/network/networkpreparation.h"

#include <cstdint>
#include <cstdlib>

namespace {

qv::NetworkModel Read(std::string_view text)
{
    qv::NetworkModel model;
    qv::ReadNetworkData(model, text, [](const std::string&) { return qv::ConflictAnswer::Keep; });
    return model;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // The first file may have more digits than are written.
    const qv::NetworkModel first = Read({reinterpret_cast<const char*>(data), size});
    qv::NetworkModel model = Read(qv::WriteNetworkData(first, "fuzz"));
    const qv::NetworkModel again = Read(qv::WriteNetworkData(model, "fuzz"));
    if (again.FixedPoints() != model.FixedPoints() ||
        again.Rows<DIRECTIONDATA_STC>() != model.Rows<DIRECTIONDATA_STC>() ||
        again.Rows<SEQUENCEDATA_STC>() != model.Rows<SEQUENCEDATA_STC>() ||
        again.Rows<ANGLEDATA_STC>() != model.Rows<ANGLEDATA_STC>() ||
        again.Rows<EDGEDATA_STC>() != model.Rows<EDGEDATA_STC>())
        std::abort();
    const auto accept = [](const std::string&) { return true; };
    const auto prepared = qv::PrepareObservations(model, qv::NetworkPurpose::Approximation, {}, accept);
    if (prepared.fault && prepared.fault->message.empty())
        std::abort();
    return 0;
}
