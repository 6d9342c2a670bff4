#include "widgets/screen_locale.h"

TLocale ScreenLocale;
