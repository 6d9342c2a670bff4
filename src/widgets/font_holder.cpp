#include "widgets/font_holder.h"

#include <QApplication>
#include <QFontDialog>

#include "base/format.h"
#include "base/text.h"

void TOrvFontDialog::AddClient(QWidget* client, std::function<void(const QFont&)> changed) {
    for (const TClient& c : clients)
        if (c.Widget == client) return;
    if (font != QFont()) client->setFont(font);
    clients.push_back({client, std::move(changed)});
}

void TOrvFontDialog::RemoveClient(QWidget* client) {
    std::erase_if(clients, [&](const TClient& c) { return c.Widget == client || !c.Widget; });
}

void TOrvFontDialog::Apply(const QFont& value) {
    RemoveClient(nullptr);
    for (const TClient& c : std::vector<TClient>(clients)) {
        c.Widget->setFont(value);
        if (c.Changed) c.Changed(value);
    }
}

void TOrvFontDialog::SetFont(const QFont& value) {
    font = value;
    Apply(font);
    if (!storage) return;
    storage->SetStr(u"Font", FontToText(font));
    storage->Save();
}

bool TOrvFontDialog::Execute(QWidget* parent) {
    QFontDialog dialog(font, parent);
    dialog.setWindowTitle(u"Шрифт таблиц"_s);
    connect(&dialog, &QFontDialog::currentFontChanged, this, &TOrvFontDialog::Apply);
    if (dialog.exec() == QDialog::Accepted) {
        SetFont(dialog.selectedFont());
        return true;
    }
    Apply(font);
    return false;
}

void TOrvFontDialog::SetStorage(const TSettings& settings) {
    storage = settings;
    if (const QString text = settings.GetStr(u"Font"); !text.isEmpty()) font = TextToFont(text);
    Apply(font);
}

QString FontToText(const QFont& font) {
    QString style;
    if (font.bold()) style += u'B';
    if (font.italic()) style += u'I';
    if (font.underline()) style += u'U';
    if (font.strikeOut()) style += u'S';
    return Format(u"%s,%d,%s,0,clWindowText,204", font.family(), font.pointSize(), style);
}

QFont TextToFont(const QString& text) {
    const QStringList parts = text.split(u',');
    QFont font(parts.value(0));
    if (const int size = parts.value(1).toInt(); size > 0 && size < 100) font.setPointSize(size);
    const QString style = parts.value(2);
    font.setBold(style.contains(u'B'));
    font.setItalic(style.contains(u'I'));
    font.setUnderline(style.contains(u'U'));
    font.setStrikeOut(style.contains(u'S'));
    return font;
}
