#include "reports/database/sql_interrupt.h"

#include <chrono>
#include <condition_variable>
#include <functional>
#include <ibase.h>
#include <memory>

#include <QLibrary>
#include <QSqlDatabase>
#include <QSqlDriver>
#include <QVariant>

#include "base/text.h"
#include "reports/database/firebird.h"
#include "reports/database/sql_connection.h"

namespace {

// Qt's drivers cannot interrupt, but they give out the handle of their client library, which can.
struct TSqlBrake {
    std::function<void()> Apply = [] {};
    std::function<void()> Release = [] {};
};

template <class T>
T NativeSqlHandle(const QSqlDatabase& db) {
    return *static_cast<const T*>(db.driver()->handle().constData());
}

// The driver has loaded the library already; a workstation without that driver need not have it.
template <class F>
F* ClientFunction(const QString& library, int version, const char* name) {
    return reinterpret_cast<F*>(QLibrary::resolve(library, version, name));
}

TSqlBrake SqliteBrake(void* connection) {
    return {[connection] {
        if (auto* interrupt = ClientFunction<void(void*)>(u"sqlite3"_s, 0, "sqlite3_interrupt")) interrupt(connection);
    }};
}

TSqlBrake PostgresBrake(void* connection) {
    constexpr int version = 5;
    auto* make = ClientFunction<void*(void*)>(u"pq"_s, version, "PQgetCancel");
    auto* send = ClientFunction<int(void*, char*, int)>(u"pq"_s, version, "PQcancel");
    auto* drop = ClientFunction<void(void*)>(u"pq"_s, version, "PQfreeCancel");
    if (!make || !send || !drop) return {};
    return {[send, request = std::shared_ptr<void>(make(connection), drop)] {
        char problem[256];
        send(request.get(), problem, sizeof problem);
    }};
}

// Firebird keeps a request that came too late for its next call, which would be the rollback.
TSqlBrake FirebirdBrake(isc_db_handle database) {
    const auto tell = [database](ISC_USHORT option) mutable {
        ISC_STATUS_ARRAY status{};
        fb_cancel_operation(status, &database, option);
    };
    return {std::bind_front(tell, ISC_USHORT(fb_cancel_raise)), std::bind_front(tell, ISC_USHORT(fb_cancel_disable))};
}

TSqlBrake BrakeOf(const QSqlDatabase& db) {
    if (db.driverName() == FirebirdDriver) return FirebirdBrake(NativeSqlHandle<isc_db_handle>(db));
    if (db.driverName() == SqliteDriver) return SqliteBrake(NativeSqlHandle<void*>(db));
    if (db.driverName() == PostgresDriver) return PostgresBrake(NativeSqlHandle<void*>(db));
    return {};
}

// The brake is applied again and again: a request that comes between two calls of the driver is lost.
void WatchSql(const std::stop_token& ended, const TSqlBrake& brake, const std::atomic<bool>& abandoned,
              const std::atomic<bool>& wanted) {
    constexpr std::chrono::milliseconds pause(100);
    std::mutex own;
    std::unique_lock lock(own);
    std::condition_variable_any sleep;
    bool isApplied = false;
    while (!sleep.wait_for(lock, ended, pause, [&ended] { return ended.stop_requested(); })) {
        if (!abandoned && !wanted) continue;
        brake.Apply();
        isApplied = true;
    }
    if (isApplied) brake.Release();
}

}  // namespace

TSqlInterrupt::TSqlInterrupt(const QSqlDatabase& db, const std::atomic<bool>& abandoned)
    : watch(WatchSql, BrakeOf(db), std::cref(abandoned), std::cref(Wanted)) {}
