#include "widgets/popup_menu.h"

#include <algorithm>

#include <QDir>
#include <QEvent>

#include "base/ask.h"
#include "base/text.h"

namespace {

constexpr QStringView hotkeyLetters = u"1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZАБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЭЮЯ";

QChar HotkeyOf(QString caption) {
    const qsizetype at = caption.remove(u"&&"_s).indexOf(u'&');
    return at >= 0 && at + 1 < caption.size() ? caption[at + 1].toUpper() : QChar();
}

// Hides the submenus in which nothing can be chosen, and tells whether the menu itself offers anything.
bool HasChoice(const QMenu& menu) {
    bool any = false;
    for (QAction* item : menu.actions()) {
        if (item->menu()) item->setVisible(HasChoice(*item->menu()));
        any |= item->isVisible() && !item->isSeparator();
    }
    return any;
}

}  // namespace

TOrvPopupMenu::TOrvPopupMenu(QWidget* parent) : QMenu(parent) {
    connect(this, &QMenu::aboutToShow, this, [this] { HasChoice(*this); });
    installEventFilter(this);
}

// Watches this menu and its submenus. Their owners may still fill them at aboutToShow, so the letters come later.
bool TOrvPopupMenu::eventFilter(QObject* watched, QEvent* e) {
    if (e->type() == QEvent::Show) GiveHotkeys(*static_cast<QMenu*>(watched));
    if (e->type() == QEvent::Hide) TakeHotkeysBack(*static_cast<QMenu*>(watched));
    return false;
}

void TOrvPopupMenu::GiveHotkeys(QMenu& menu) {
    QString free = hotkeyLetters.toString();
    for (const QAction* item : menu.actions()) free.remove(HotkeyOf(item->text()));
    for (QAction* item : menu.actions()) {
        if (item->menu()) item->menu()->installEventFilter(this);
        QString caption = item->text();
        if (!item->isVisible() || !HotkeyOf(caption).isNull()) continue;
        const QString words = caption.section(u'\t', 0, 0).toUpper();  // behind a tab stands the shortcut
        const auto letter = std::ranges::find_if(words, [&](QChar c) { return free.contains(c); });
        if (letter == words.end()) continue;
        free.remove(*letter);
        ownCaptions[item] = caption;
        item->setText(caption.insert(letter - words.begin(), u'&'));
    }
}

void TOrvPopupMenu::TakeHotkeysBack(QMenu& menu) {
    for (QAction* item : menu.actions())
        if (const QString own = ownCaptions.take(item); !own.isEmpty() && !HotkeyOf(item->text()).isNull())
            item->setText(own);
}

void FillFileMenu(QAction* item, const QString& folder, const QString& extension,
                  std::function<void(const QString&)> run) {
    const QString asking = u"..."_s;
    QString caption = item->text();
    if (caption.endsWith(asking)) caption.chop(asking.size());
    delete item->menu();
    item->disconnect(item);
    const auto start = [run = std::move(run)](const QString& fileName) { Guarded([&] { run(fileName); }); };

    const QFileInfoList files = folder.isEmpty() ? QFileInfoList()
                                                 : QDir(folder).entryInfoList({u"*."_s + extension}, QDir::Files,
                                                                              QDir::Name | QDir::IgnoreCase);
    if (files.isEmpty()) {
        item->setText(caption + asking);
        QObject::connect(item, &QAction::triggered, item, [=] { start({}); });
        return;
    }
    auto* menu = new QMenu(qobject_cast<QWidget*>(item->parent()));
    item->setText(caption);
    item->setMenu(menu);
    for (const QFileInfo& file : files) {
        QString name = file.completeBaseName();
        menu->addAction(name.replace(u'&', u"&&"_s), [=] { start(file.filePath()); });
    }
    menu->addSeparator();
    menu->addAction(u"Прочие..."_s, [=] { start({}); });
}
