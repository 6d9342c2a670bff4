// Whoever sits at the screen. He has a thread of his own, so he goes on while a dialog holds the event loop, and he
// notices when the window thread hangs. Each step is carried out there by an event, as a click would be.
#pragma once

#include <functional>
#include <map>

#include <QPointer>
#include <QWidget>

using TWindowPtr = QPointer<QWidget>;
using TWindowList = QList<TWindowPtr>;

// What a step is about to do; it may open a dialog and so not return for long.
using TDeed = std::function<void()>;
// Looks in the window for what the words name. Empty while that is not there, or not enabled.
using TStepKind = std::function<TDeed(QWidget& window, const QString& words)>;

// ── For his thread
void InWindowThread(const std::function<void()>& look);  // waits for it; ends the program when that thread hangs
bool WaitUntil(const std::function<bool()>& seen, int seconds = 30);  // asks in the window thread
// Waits until the deed has begun. False when find gives none in time.
bool DoWhenPossible(const std::function<TDeed()>& find);
void WaitUntilIdle();                       // nothing is being read, and all is painted
bool CloseAllBut(const TWindowList& kept);  // the uppermost first; a question gets "no"

// ── For the window thread
TWindowList ShownWindows();
QWidget* UppermostBut(const TWindowList& known);
QString ClassOf(const QObject& object);
bool IsOfClass(const QObject& object, const QString& name);  // or an heir, if Qt knows that class
QString Describe(const QWidget& window);                     // with all that can be pressed in it
TDeed LeftClick(QWidget& widget, QPoint at);
TDeed RightClick(QWidget& widget, QPoint at);
std::map<QString, TStepKind> CommonSteps();  // runner.txt explains them
