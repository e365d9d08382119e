#include "Numbers.h"
#include "Theme.h"

#include <QApplication>

#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    setDecimalSeparator(QLatin1Char('.'));
    setTheme(Theme::Light);
    return RUN_ALL_TESTS();
}
