#include "screenwright/document/design_frame.h"

#include <QGuiApplication>
#include <QScopeGuard>
#include <QScreen>

#include "base/disk_file.h"
#include "base/folders.h"
#include "frames/elements/library/invisible.h"
#include "frames/kernel/binding.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/names.h"
#include "screenwright/designer.h"
#include "screenwright/document/edits.h"

TDesignFrame::TDesignFrame(std::unique_ptr<TFrame> made, QString file)
    : frame(std::move(made)), fileName(std::move(file)), snapshot(StoreGiven(*frame)) {}

std::unique_ptr<TDesignFrame> TDesignFrame::Load(const QString& fileName) {
    auto frame = New<TFrame>();
    const QByteArray text = ReadWholeFile(FindFile(fileName));
    ReadTree(*frame, ReadForm(text), {true, Designer::ReportError});
    std::unique_ptr<TDesignFrame> loaded(new TDesignFrame(std::move(frame), fileName));
    loaded->onDisk = text;
    return loaded;
}

std::unique_ptr<TDesignFrame> TDesignFrame::Empty(const QString& fileName, const QRect& bounds) {
    auto frame = New<TFrame>();
    frame->SetDesigning(true);
    frame->Name = u"Form_ProtoTechKadr"_s;
    frame->Caption = u"Шаблон технологического кадра"_s;
    frame->SetBounds(bounds);
    return std::unique_ptr<TDesignFrame>(new TDesignFrame(std::move(frame), fileName));
}

void TDesignFrame::FollowPlant() {
    notify.emplace([this](bool connected) { connected ? Bind() : UnbindAll(*frame); });
    Bind();
}

void TDesignFrame::Bind() {
    BindAll(*frame);
    frame->ForEach([this](TComponent& c) {
        const auto tell = [&](const QString& problem) {
            const QString text = Format(u"%s: %s: %s", QFileInfo(fileName).fileName(), c.Name, problem);
            if (told.contains(text)) return;
            told.insert(text);
            Designer::ReportError(text);
        };
        // The engineer must hear of a name that a stored number has replaced, since the next save makes it final.
        ForEachName(c, c.Class(), [&](const TStoredName& name) {
            if (name.IsReplaced())
                tell(Format(u"%s нет в проекте, по номеру ФБ взято имя %s", name.GivenName(), name.Name));
        });
        for (const QString& problem : c.LostBindings()) tell(problem);
    });
    if (OnBound) OnBound();
}

bool TDesignFrame::IsModified() const {
    return StoreGiven(*frame) != snapshot || (onDisk && !QFileInfo::exists(FindFile(fileName)));
}

bool TDesignFrame::IsFileOfOthers() const {
    const QString file = FindFile(fileName);
    return QFileInfo::exists(file) && onDisk != ReadWholeFile(file);
}

void TDesignFrame::SaveAs(const QString& file) {
    const QSize screen = (frame->Widget() ? frame->Widget()->screen() : QGuiApplication::primaryScreen())->size();
    auto undo = qScopeGuard([this, was = std::pair(frame->DesignScreenWidth, frame->DesignScreenHeight)] {
        std::tie(frame->DesignScreenWidth, frame->DesignScreenHeight) = was;
    });
    frame->DesignScreenWidth = quint16(screen.width());
    frame->DesignScreenHeight = quint16(screen.height());
    QByteArray text;
    try {
        text = WriteTextForm(StoreFile(*frame));
        WriteDiskFile(file, text, u".bak"_s);
    } catch (const EBackup& e) {
        throw EInOutError(Format(u"Невозможно сохранить резервную копию файла %s\n%s", file, e.Message));
    } catch (const EError& e) {
        throw EInOutError(Format(u"Кадр %s не сохранён.\n%s", file, e.Message));
    }
    undo.dismiss();

    fileName = file;
    onDisk = text;
    std::vector<TComponentPtr> sources;
    frame->ForEach([&](TComponent& c) {
        if (As<TShadowData>(&c)) sources.emplace_back(&c);
    });
    for (const TComponentPtr& source : sources)
        if (source) DeleteComponent(*source);
    AdoptSavedNames();
    snapshot = StoreGiven(*frame);
    Designer::Modified(*frame);
}

// From now on names and numbers are those of the file, also for a later save without a link.
void TDesignFrame::AdoptSavedNames() {
    frame->ForEach([](TComponent& c) { ForEachName(c, c.Class(), [](auto& name) { name.Read(name.Stored()); }); });
}

std::unique_ptr<TFrame> TDesignFrame::RunTimeCopy() const {
    auto copy = New<TFrame>();
    ReadTree(*copy, StoreFile(*frame));
    return copy;
}
