#include "frames/kernel/order.h"

#include <optional>

#include "base/format.h"
#include "frames/kernel/frame.h"

namespace {

std::optional<TConnectionNo> operationBegan;  // of the handler that is running

// As the operator has it before him, with all that it stands on. A frame's own Visible means nothing.
bool IsUsable(TComponent& element) {
    for (TComponent* c = &element; c; c = c->Parent())
        if (const TControl* control = As<TControl>(c))
            if (!control->Enabled || !(control->Visible || As<TFrame>(c))) return false;
    return true;
}

bool IsClear(const QString& obstacle) {
    if (!obstacle.isEmpty()) Ask(akWarning, Format(u"Команда не отправлена: %s.", obstacle));
    return obstacle.isEmpty();
}

}  // namespace

void Operate(const std::function<void()>& handler, TConnectionNo began) {
    const TScoped operation(operationBegan, began);
    Guarded(handler);
}

TPlantOrder::TPlantOrder(TComponent& from)
    : from(&from), began(operationBegan.value_or(PresentConnection())), wasUsable(IsUsable(from)) {}

bool TPlantOrder::IsMute() const {
    return from && from->IsDesigning();
}

QString TPlantOrder::Obstacle() const {
    if (!from || (from->Frame() && from->Frame()->IsClosed)) return u"кадр уже закрыт"_s;
    if (!IsConnected()) return u"нет связи с сервером"_s;
    if (began != PresentConnection()) return u"связь с сервером прерывалась, проверьте состояние и повторите"_s;
    if (from->IsWaiting()) return Format(u"сервер не передал значения для элемента %s", from->Name);
    if (from->IsUnbound()) return Format(u"элемент %s не привязан к проекту", from->Name);
    from->TakeLocks();
    if ((wasUsable && !IsUsable(*from)) || (isAllowed && !isAllowed())) return u"ввод заблокирован"_s;
    return {};
}

TPlantOrder& TPlantOrder::While(std::function<bool()> condition) {
    isAllowed = std::move(condition);
    return *this;
}

bool TPlantOrder::Check() const {
    return !IsMute() && IsClear(Obstacle());
}

bool TPlantOrder::Confirm(TAskKind kind, const QString& question) const {
    return Check() && Ask(kind, question, anYes | anNo) == anYes;
}

TPlantOrder& TPlantOrder::Set(const QString& path, double number) {
    if (!path.trimmed().isEmpty()) fields.push_back({path, number});
    return *this;
}

TPlantOrder& TPlantOrder::Set(const QString& path, const QString& text) {
    if (!path.trimmed().isEmpty()) fields.push_back({path, text});
    return *this;
}

bool TPlantOrder::Send() {
    const std::vector<TField> wanted = std::exchange(fields, {});
    if (wanted.empty() || IsMute()) return false;
    const QString obstacle = Obstacle();
    return IsClear(obstacle.isEmpty() ? Write(wanted) : obstacle);
}

// Every value is made before the first one is written: one that does not fit its field throws, and nothing has gone.
QString TPlantOrder::Write(const std::vector<TField>& wanted, std::function<void()> confirmed) {
    TDataSource& source = *DataSource();
    std::vector<TTagWrite> values;
    for (const TField& field : wanted) {
        const int tag = source.Find(field.Path);
        if (tag < 0) return Format(u"поле %s не найдено", field.Path);
        if (!source.IsWritable(tag)) return Format(u"поле %s недоступно для записи", field.Path);
        const TStorage kind = source.Kind(tag);
        const auto* text = std::get_if<QString>(&field.Value);
        if (bool(text) != (kind == fdtStr)) return Format(u"поле %s имеет другой тип", field.Path);
        values.push_back({tag, text ? TFieldValue::Of(*text) : TFieldValue::Of(kind, std::get<double>(field.Value))});
    }
    source.Write(values, std::move(confirmed));
    return {};
}

THeldField::THeldField(TComponent& owner) : owner(owner) {
    waiting.setInterval(50);
    waiting.callOnTimeout([this] { Release(presses.Normal.Path, std::get<double>(presses.Normal.Value)); });
}

bool THeldField::Press(const QString& path, double value) {
    const int tag = IsConnected() ? DataSource()->Find(path) : -1;
    toldBefore = tag < 0 ? 0 : DataSource()->Version(tag);
    isHeld = TPlantOrder(owner).Set(path, value).Send();
    if (!isHeld) return false;
    waiting.stop();
    ++presses.Sent;
    pressed = {path, value};
    since.Start();
    return true;
}

bool THeldField::IsToldBack() const {
    const TDataSource& source = *DataSource();
    const int tag = source.Find(pressed.Path);
    return tag < 0 ||
           (source.Version(tag) != toldBefore && source.Value(tag).Number() == std::get<double>(pressed.Value));
}

void THeldField::Release(const QString& path, double value) {
    constexpr quint32 second = 100, fewCycles = 30;
    const quint32 age = since.Elapsed();
    isHeld = false;
    presses.Normal = {path, value};
    waiting.stop();
    if (path.trimmed().isEmpty() || owner.IsDesigning() || !IsConnected() || owner.IsUnbound()) return;
    if (IsReleaseOwed() && (age < fewCycles || (age < second && !IsToldBack()))) return waiting.start();
    presses.Release();
}

void THeldField::TPresses::Release() const {
    TPlantOrder::Write({Normal}, [released = Released, press = Sent] { *released = press; });
}

THeldField::~THeldField() {
    if (waiting.isActive() && IsConnected()) presses.Release();
    if (IsReleaseOwed()) ReleaseForTheGone(presses);
}

// The frame was closed while the link was down, or before the answer came.
void THeldField::ReleaseForTheGone(const TPresses& presses) {
    static std::vector<TPresses> owed;
    static const TTagNotify whenConnected([](bool connected) {
        std::erase_if(owed, [](const TPresses& p) { return !p.IsReleaseOwed(); });
        if (!connected) return;
        for (const TPresses& p : owed) p.Release();
    });
    owed.push_back(presses);
}
