#include "qvcontrols/test/application.h"

namespace {

const auto* application = testing::AddGlobalTestEnvironment(new qv::test::Application);

} // namespace
