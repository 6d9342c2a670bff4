#include "widgets/menu_hotkeys.h"

#include <algorithm>

#include <QEvent>
#include <QMenu>

#include "base/text.h"

namespace {

constexpr QStringView hotkeyLetters = u"1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZАБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЭЮЯ";

QChar HotkeyOf(QString caption) {
    const qsizetype at = caption.remove(u"&&"_s).indexOf(u'&');
    return at >= 0 && at + 1 < caption.size() ? caption[at + 1].toUpper() : QChar();
}

}  // namespace

TMenuHotkeys::TMenuHotkeys(QMenu& menu, bool withSubmenus) : QObject(&menu), withSubmenus(withSubmenus) {
    menu.installEventFilter(this);
}

// The owner may still fill a menu at aboutToShow, so the letters come later.
bool TMenuHotkeys::eventFilter(QObject* watched, QEvent* e) {
    if (e->type() == QEvent::Show) GiveHotkeys(*static_cast<QMenu*>(watched));
    if (e->type() == QEvent::Hide) TakeHotkeysBack(*static_cast<QMenu*>(watched));
    return false;
}

void TMenuHotkeys::GiveHotkeys(QMenu& menu) {
    QString free = hotkeyLetters.toString();
    for (const QAction* item : menu.actions()) free.remove(HotkeyOf(item->text()));
    for (QAction* item : menu.actions()) {
        if (withSubmenus && item->menu()) item->menu()->installEventFilter(this);
        QString caption = item->text();
        if (!item->isVisible() || item->isSeparator() || !HotkeyOf(caption).isNull()) continue;
        const QString words = caption.section(u'\t', 0, 0).toUpper();  // behind a tab stands the shortcut
        const auto letter = std::ranges::find_if(words, [&](QChar c) { return free.contains(c); });
        if (letter == words.end()) continue;
        free.remove(*letter);
        ownCaptions[item] = caption;
        item->setText(caption.insert(letter - words.begin(), u'&'));
    }
}

void TMenuHotkeys::TakeHotkeysBack(QMenu& menu) {
    for (QAction* item : menu.actions())
        if (const QString own = ownCaptions.take(item); !own.isEmpty() && !HotkeyOf(item->text()).isNull())
            item->setText(own);
}
