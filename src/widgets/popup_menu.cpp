#include "widgets/popup_menu.h"

#include <QDir>

#include "base/ask.h"
#include "base/text.h"
#include "widgets/menu_hotkeys.h"

namespace {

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
    new TMenuHotkeys(*this, true);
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
