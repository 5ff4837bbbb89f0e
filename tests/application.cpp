// Gives the tests of windows an application object and settings of their own.
#include "qvcontrols/keyrules.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/kit/programstyle.h"
#include "qvcontrols/test/windows.h"

#include <QApplication>
#include <QTemporaryDir>

#include <clocale>
#include <gtest/gtest.h>
#include <memory>

namespace {

class Application : public testing::Environment
{
public:
    void SetUp() override
    {
        static int count = 1;
        static char name[] = "test";
        static char* arguments[] = {name, nullptr};
        application_ = std::make_unique<QApplication>(count, arguments);
        qputenv("QV_SETTINGS_DIR", settings_.path().toLocal8Bit());
        std::setlocale(LC_NUMERIC, "C");
        qv::InstallPolishTexts();
        qv::InstallStyle();
        qv::InstallKeyRules();
        if (qEnvironmentVariableIsSet("QV_DARK"))
            QApplication::setPalette(qv::test::DarkPalette());
    }
    void TearDown() override { application_.reset(); }

private:
    QTemporaryDir settings_;
    std::unique_ptr<QApplication> application_;
};

const auto* application = testing::AddGlobalTestEnvironment(new Application);

} // namespace

// A look-up of a name has ended before the application goes, but its thread gives the resolver's memory back only after
// that, when nobody can wait for it any more.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:__res_context_send\n";
}
