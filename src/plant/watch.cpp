#include "plant/watch.h"

#include <cstdio>
#include <unistd.h>

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>

#include "base/format.h"
#include "base/pattern.h"
#include "exchange/data_cache.h"
#include "exchange/plant_settings.h"
#include "plant/plant_text.h"

namespace {

void Print(const QString& line) {
    std::printf("%s\n", line.toUtf8().constData());
    std::fflush(stdout);
}

class TWatch {
public:
    TWatch() : cache(TClientOptions::FromSettings()) {
        cache.OnSession = [this](const TClientDataCache::TSessionPtr& session) { Attach(session); };
        cache.OnOrdersFailed = Print;
        QObject::connect(&refresh, &QTimer::timeout, [this] { Look(); });
        QObject::connect(&input, &QSocketNotifier::activated, [this] { Read(); });
        input.setEnabled(false);  // whoever writes at once waits for the connection
        refresh.start(100);
        cache.Start();
    }

private:
    void Attach(const TClientDataCache::TSessionPtr& session) {
        Look();  // what came just before the end
        seen.clear();
        input.setEnabled(session != nullptr);
        if (!session) return Print(u"disconnected"_s);
        for (int tag = 0; tag < session->Count(); ++tag) {
            seen.push_back(session->Version(tag));
            // A shift may have ended while its server was away, and its total is told only once.
            const int was = before && session->HasCome(tag) ? before->Find(session->FullName(tag)) : -1;
            if (was >= 0 && before->HasCome(was) && !(before->Value(was) == session->Value(tag))) seen.back() = 0;
        }
        Print(Format(u"connected: %d values", session->Count()));
        before = session;
    }

    void Look() {
        for (int tag = 0; tag < int(seen.size()); ++tag) {
            const quint32 version = before->Version(tag);
            if (std::exchange(seen[size_t(tag)], version) != version) Print(Line(*before, tag));
        }
    }

    static QString Line(const TTagSession& session, int tag) {
        const QString value = session.HasCome(tag) ? u" = "_s + session.Value(tag).ToText() : u" has not come"_s;
        return FormatDateTime(u"hh:nn:ss.zzz"_s, session.Time(tag)) + u' ' + session.FullName(tag) + value;
    }

    // Lines come in pieces when they come from a pipe.
    void Read() {
        char buffer[4096];
        const ssize_t n = read(STDIN_FILENO, buffer, sizeof buffer);
        if (n <= 0) return input.setEnabled(false);
        typed.append(buffer, n);
        for (qsizetype end; (end = typed.indexOf('\n')) >= 0; typed.remove(0, end + 1)) {
            try {
                Write(QString::fromUtf8(typed.first(end)));
            } catch (const EError& e) {
                Print(e.Message);
            }
        }
    }

    void Write(const QString& line) {
        const QString name = line.section(u'=', 0, 0).trimmed(), text = line.section(u'=', 1).trimmed();
        if (name.isEmpty()) return;
        const auto& session = cache.Session();
        const int tag = session ? session->Find(name) : -1;
        if (tag < 0) throw EError(u"no value is called "_s + name);
        if (text.isEmpty()) return Print(Line(*session, tag));
        const TTagInfo& info = session->Info(tag);
        if (!info.Writable()) throw EError(u"not for workstations to write: "_s + name);
        cache.WriteData(tag, ValueOf(session->Project(), info, text));
        cache.Send();
    }

    static TFieldValue ValueOf(TProject& project, const TTagInfo& info, const QString& text) {
        const TProjectDataLock locked(project);
        if (info.Kind == fdtStr && !text.startsWith(u'"')) return TFieldValue::Of(text);
        if (info.Field) return FieldValueOf(*project.FBByGlobalId(info.FB), info.Field, text);
        return {info.Kind, quint32(WholeNumber(text, info.Kind))};
    }

    TClientDataCache cache;
    QTimer refresh;
    QSocketNotifier input{STDIN_FILENO, QSocketNotifier::Read};
    QByteArray typed;
    std::vector<quint32> seen;
    TClientDataCache::TSessionPtr before;  // the present one, or the last
};

}  // namespace

int Watch(const QStringList&) {
    if (!InitTopLevelSettings()) return 1;
    TWatch watch;
    return QCoreApplication::exec();
}
