// How blocks and types are called in messages.
#pragma once

#include "engine/fb.h"

QString FBTypeText(TFBKey key);  // the caption of the catalogue, or "ФБ типа 13.*"
QString NameWithType(const TFB& fb);
QString DescribeFB(const TFB* fb);  // "агрегат Dev1.Mill (Простой агрегат, Ref=1.0.0)"
QString DescribeFBRef(const TFB& fb, int n);
QString ToggleUnderscorePrefix(const QString& text);
QString GetRefName(const TFB& fb, int n);
QString GetRefHint(const TFB& fb, int n);
