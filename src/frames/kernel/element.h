// Everything that a screen element needs, and how one is added.
//
// 1. Two classes in elements/<family>/<idea>.h and .cpp: a painter that knows only how to look (TBarGraph), and its
//    bound heir that names its tags (TDataBarGraph : TBound<TBarGraph>). elements/indicators/bar_graph is the model.
//    Painted elements derive from TGraphicElem, or from TShape or TLabel where they are one; those with a window of
//    their own from TWindowElem (window_elem.h); invisible ones from TInvisibleElem. Edits, lists, buttons and
//    switches to build on stand in elements/library/.
// 2. Published properties are public members and rows of the class's Info; properties.h tells what rows can say.
//    Values set in the constructor are the defaults. Types for members: numbers, bool, QString, QStringList,
//    QByteArray, FRAME_ENUM enumerations, TSetOf<>, TColor, TFont, TCursor, TFloatFormat, TDetailPath, TFbName,
//    TFieldName, TFbIdentity, TFieldIdentity, TBitmap (stored_image.h), TRef<TOther>{*this}, a nested TObj with an
//    Info, a std::vector of such.
// 3. One line in elements/<family>/classes.cpp, with its palette page and caption (registry.h). Another room or a
//    plug-in gives the same line to RegisterClass.
// 4. Its test is tests/frames/elements/<idea>_test.cpp; tests/frames/stage.h has a fake plant and takes pictures. The
//    tests of tests/frames/rules.h find the class in the registry and hold it to the rules below.
//
// Values. Links() names each value and the member it goes to (binding.h); ValuesTaken works out what hangs on several.
// Mark the link without which the picture would be a lie as Needed. Until the values have come the element is blank,
// and PaintBlank is called in place of Paint; a windowed control asks IsBlank in ShowState. After a lost link the
// values stay. Before the next bind the linked members get their own values back; override ForgetValues for anything
// else that the element has kept of the plant.
//
// Orders. TPlantOrder (order.h) is the only way to write, and THeldField its form for buttons that are held. Make the
// order before any question. Whatever locks or hides the element is a link of EnabledWhile or VisibleWhile, or one with
// Lock(): an order asks for their newest values; While takes any other condition. The handlers of a widget of your own
// run inside Operate. A field that is only written is a link too, TLink(path): an element with no tag at all is
// unbound, and gives no orders. MenuRows gives the right-click menu (fb_menu.h), and a TFrameOpener
// (window/frame_opener.h) opens other frames.
//
// The keyboard comes only by the operator's click or Tab (keyboard.h): never call setFocus. An element that takes text
// answers IsBeingTyped, and leaves the text alone in ValuesTaken while that is true.
//
// The designer binds elements but does not refresh them. What a bind changes in published properties is kept out of the
// file by the kernel (plant_overlay.h). Only what runs by itself needs to ask IsDesigning: timers, sounds, windows.
// Set on a living component lays it out, shows it and binds it anew.
//
// An exception is logged with the element's name, and the other elements go on.
#pragma once

#include "frames/kernel/binding.h"
#include "frames/kernel/control.h"
#include "frames/kernel/fb_menu.h"
#include "frames/kernel/float_format.h"
#include "frames/kernel/invisible_elem.h"
#include "frames/kernel/names.h"
#include "frames/kernel/order.h"
