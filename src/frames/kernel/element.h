// Everything that a screen element needs, and how one is added.
//
// 1. Two classes in elements/<family>/<idea>.h and .cpp: a painter that knows only how to look (TBarGraph), and its
//    bound heir that names its tags (TDataBarGraph : TBound<TBarGraph>). elements/indicators/bar_graph is the model.
//    Painted elements derive from TGraphicElem, or from TShape or TLabel where they are one; those with a window of
//    their own from TWindowElem (kernel/window_elem.h); invisible ones from TInvisibleElem. Edits, lists, buttons and
//    switches to build on stand in elements/library/.
// 2. Published properties are public members and rows of the class's Info; kernel/properties.h tells what rows can
//    say. Values set in the constructor are the defaults. Types for members: numbers, bool, QString, QStringList,
//    QByteArray, FRAME_ENUM enumerations, TSetOf<>, TColor, TFont, TCursor, TFloatFormat, TDetailPath, TFbName,
//    TFieldName, TFbIdentity, TFieldIdentity, TBitmap (stored_image.h), TRef<TOther>{*this}, a nested TObj with an
//    Info, a std::vector of such.
// 3. The class joins elements/<family>/classes.cpp; a new family also elements/classes.h and .cpp. The palette
//    (kernel/palette.cpp) already names every class.
// 4. Its test is tests/frames/elements/<idea>_test.cpp; tests/frames/stage.h has a fake plant and takes pictures.
//
// The frame calls Loaded once, Bind and Unbind as the connection comes and goes, and Refresh many times a second
// (kernel/component.h). TBound does the last three from Links(), which names each value and the member it goes to
// (kernel/binding.h); ValuesTaken works out what hangs on several. Commands go out by WriteTag(path, 2), questions to
// the operator through Ask (base/ask.h), MenuRows gives the right-click menu (kernel/fb_menu.h), and a TFrameOpener
// (window/frame_opener.h) opens other frames. An exception is caught by the frame and reported with the element's name;
// the other elements go on.
#pragma once

#include "frames/kernel/binding.h"
#include "frames/kernel/control.h"
#include "frames/kernel/fb_menu.h"
#include "frames/kernel/float_format.h"
#include "frames/kernel/invisible_elem.h"
#include "frames/kernel/names.h"
