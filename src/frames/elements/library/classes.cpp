#include "frames/elements/classes.h"

#include "frames/elements/library/invisible.h"
#include "frames/elements/library/label.h"
#include "frames/elements/library/panel.h"
#include "frames/elements/library/shape.h"

TClasses LibraryClasses() {
    return {&TLabel::Info, &TPanel::Info, &TShape::Info, &TTimer::Info, &TShadowData::Info};
}
