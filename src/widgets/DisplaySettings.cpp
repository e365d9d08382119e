/*
 * Defines the settings listed in DISPLAY_SETTINGS and puts them back to their initial values.
 */
#include "DisplaySettings.h"

#define DEFINE_SETTING(Type, name, initial) Type name = initial;
DISPLAY_SETTINGS(DEFINE_SETTING)
#undef DEFINE_SETTING

void ResetDisplaySettings()
{
#define RESET_SETTING(Type, name, initial) name = initial;
    DISPLAY_SETTINGS(RESET_SETTING)
#undef RESET_SETTING
}
