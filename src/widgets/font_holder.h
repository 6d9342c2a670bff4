// One font for all the lists of a program: they join as clients, the user chooses the font once, and it is kept in the
// settings. While the dialog is open the clients show the font that is being tried.
#pragma once

#include <functional>
#include <optional>

#include <QFont>
#include <QObject>
#include <QPointer>

#include "base/settings.h"

class TOrvFontDialog : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    // A client's font is set; after that its handler runs, if it has one. A destroyed client is forgotten.
    void AddClient(QWidget* client, std::function<void(const QFont&)> changed = {});
    void RemoveClient(QWidget* client);

    QFont Font() const { return font; }
    void SetFont(const QFont& value);
    bool Execute(QWidget* parent);

    void SetStorage(const TSettings& settings);  // takes the font that stands there

private:
    void Apply(const QFont& value);

    struct TClient {
        QPointer<QWidget> Widget;
        std::function<void(const QFont&)> Changed;
    };
    std::vector<TClient> clients;
    QFont font;
    std::optional<TSettings> storage;
};

// "DejaVu Sans,9,B,0,clWindowText,204": name, size, style letters BIUS, pitch, colour, character set.
QString FontToText(const QFont& font);
QFont TextToFont(const QString& text);
