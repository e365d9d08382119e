#include "FlagTimes.h"
#include "ProgramTest.h"
#include "TextLiterals.h"

TEST_F(ProgramTest, floatingWindowsComeBackWhereTheyWereLeft)
{
    ScriptedDialogs dialogs;
    {
        const std::unique_ptr<Form> flags = std::make_unique<TfrmFlagTimes>();
        flags->setWindowPosition({30, 40, 500, 200});
        flags->show();
        program().settings.saveProgramSettings();
    }
    program().templates.LoadTemplate(nullptr);
    const std::unique_ptr<Form> flags(Form::byName(u"frmFlagTimes"_qs));
    ASSERT_TRUE(flags);
    EXPECT_TRUE(flags->isVisible());
    EXPECT_EQ(flags->WindowPosition(), QRect(30, 40, 500, 200));
}
