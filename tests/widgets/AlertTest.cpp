/*
 * Checks how an alert is placed over the main form and how it goes away, by a click or by its
 * timer. The fixture itself plays the shell that names the main form.
 */
#include "Alert.h"
#include "Shell.h"
#include "TextLiterals.h"

#include <QTest>

#include <gtest/gtest.h>

namespace {

// Members are built before the constructor's body runs and destroyed after the destructor's, so
// main and alert come and go while this shell isn't set.
class AlertTest : public testing::Test, Shell
{
protected:
    AlertTest() { setShell(this); }
    ~AlertTest() override { setShell(nullptr); }
    Form *mainForm() override { return &main; }

    Form main{u"frmMain"_qs};
    TfrmAlert alert;
};

TEST_F(AlertTest, staysUntilItIsClicked)
{
    main.setWindowPosition({100, 50, 500, 400});
    main.show();
    alert.AlertText = u"CAR 12 PIT NOW!"_qs;
    alert.setColor(White);
    alert.show();
    alert.Timer.setEnabled(true);
    // Resized while the alert is showing, so the alert has to move along to stay centred.
    main.resize(1000, 800);
    EXPECT_EQ(alert.frameGeometry().center(), main.frameGeometry().center());
    EXPECT_EQ(alert.txtAlert->text(), alert.AlertText);
    EXPECT_EQ(alert.txtAlert->palette().windowText().color(), Qt::black);
    QTest::qWait(20);
    EXPECT_TRUE(alert.isVisible());

    alert.closesOnClick = false;
    QTest::mouseClick(alert.txtAlert, Qt::LeftButton);
    EXPECT_TRUE(alert.isVisible());
    alert.closesOnClick = true;
    QTest::mouseClick(alert.txtAlert, Qt::LeftButton);
    EXPECT_FALSE(alert.isVisible());
}

TEST_F(AlertTest, timerHidesItAndTheNextOneLooksPlain)
{
    alert.Timer.setInterval(10);
    alert.Timer.setEnabled(true);
    alert.imgAlert->show();
    alert.setTextSize(12);
    alert.show();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !alert.isVisible(); }));
    EXPECT_FALSE(alert.Timer.isEnabled());
    EXPECT_EQ(alert.Timer.interval(), 0);

    // The image and the size of 12 belonged to the last alert; showing it again goes back to 36
    // points and no image.
    alert.show();
    EXPECT_FALSE(alert.imgAlert->isVisible());
    EXPECT_EQ(alert.txtAlert->font().pointSize(), 36);
}

} // namespace
