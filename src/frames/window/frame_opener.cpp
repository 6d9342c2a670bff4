#include "frames/window/frame_opener.h"

#include <QCursor>
#include <QFileInfo>
#include <QScreen>

#include "base/log.h"
#include "frames/window/frame_files.h"
#include "widgets/placement.h"

TFrameOpener::~TFrameOpener() {
    if (CloseFormWhenDestroying) CloseForm();
}

void TFrameOpener::SetFormName(const QString& file) {
    if (file == name) return;
    name = file;
    shown.invalidate();
    path = FindFrameFile(name);
    CloseForm();
}

void TFrameOpener::CloseForm() {
    if (form) form->close();
    form = nullptr;
}

QString TFrameOpener::Load() {
    if (path.isEmpty()) path = FindFrameFile(name);
    if (path.isEmpty()) return {};
    try {
        form = LoadTechKadr(path, false);
        return {};
    } catch (const EError& e) {
        return e.Message;
    }
}

void TFrameOpener::ShowUnasked(bool isNew) {
    if (form) return isNew ? ShowWithoutKeyboard(*form) : void();
    if (name.trimmed().isEmpty()) return;
    if (path.isEmpty()) path = FindFrameFile(name);
    for (TForm_TechKadr* open : OpenFrames())
        if (!path.isEmpty() && QFileInfo(open->KadrFileName) == QFileInfo(path))
            return isNew ? ShowWithoutKeyboard(*open) : void();
    QString problem = Load();
    if (form) return ShowWithoutKeyboard(*form);
    if (problem.isEmpty()) problem = Format(u"Файл %s не найден", name);
    LogOnce(problem, problem, llError);
}

void TFrameOpener::ShowForm() {
    if (shown.isValid() && shown.elapsed() < 50) return;
    if (const QString problem = form ? QString() : Load(); !problem.isEmpty()) LogMessage(problem, llError);
    if (!form) return;
    shown.start();
    if (BindToCursorPos) PlaceFormAt(*form, QCursor::pos());
    form->ToFront();
}

void PlaceFormAt(QWidget& form, QPoint at) {
    const QRect screen = form.screen()->geometry();
    if (at.x() + form.width() > screen.right() + 1) at.rx() -= form.width();
    if (at.y() + form.height() > screen.bottom() + 1) at.ry() -= form.height();
    form.move(at);
    MoveOntoScreen(form);  // there may be no room on either side of the mouse
}
