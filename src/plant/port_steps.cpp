#include "plant/port_steps.h"

#include <QRegularExpression>

#include "plant/plant_text.h"
#include "ports/null_modem.h"

namespace {

TFarEnd& FarEndOf(TScenarioRun& run, const TScenarioStep& step) {
    auto* port = dynamic_cast<TCrossPort*>(&run.Block(step));
    if (!port || port->Partner) throw EError(u"not a PCrossPort without a partner: "_s + step.Path);
    return port->FarEnd ? *port->FarEnd : port->FarEnd.emplace();
}

// The bytes of a step as hexadecimal digits; the wildcards become those of a regular expression.
QString HexPattern(const QString& text) {
    static const QRegularExpression item(uR"re(\s*(?:("(?:[^"]|"")*")|([0-9A-Fa-f]{2})|(\?\?)|(\.\.\.)))re"_s);
    QString pattern;
    for (qsizetype at = 0; at < text.size();) {
        const auto m =
            item.match(text, at, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption);
        if (!m.hasMatch()) throw EError(u"not bytes: "_s + text.mid(at));
        if (m.hasCaptured(1)) pattern += QString::fromLatin1(To1251(Unquoted(m.captured(1))).toHex());
        if (m.hasCaptured(2)) pattern += m.captured(2).toLower();
        if (m.hasCaptured(3)) pattern += u".."_s;
        if (m.hasCaptured(4)) pattern += u"(?:..)*"_s;
        at = m.capturedEnd();
    }
    return pattern;
}

// As a step would write them: text where all of it is text.
QString BytesAsWritten(const QByteArray& bytes) {
    if (bytes.isEmpty()) return u"nothing"_s;
    if (!std::ranges::all_of(bytes, [](char c) { return c == '\r' || (c >= ' ' && c <= '~'); }))
        return QString::fromLatin1(bytes.toHex(' ').toUpper());
    return Quoted(QString::fromLatin1(bytes)).replace(u'\r', u"\" 0D \""_s).remove(u" \"\""_s);
}

}  // namespace

void TakeFarEnd(TScenarioRun& run, const TScenarioStep& step) {
    FarEndOf(run, step);
}

void ReceivesStep(TScenarioRun& run, const TScenarioStep& step) {
    const QString hex = HexPattern(step.Text);
    if (hex.contains(u'.')) throw EError(u"a port cannot receive a wildcard"_s);
    FarEndOf(run, step).Incoming.push_back(QByteArray::fromHex(hex.toLatin1()));
}

void TakesStep(TScenarioRun& run, const TScenarioStep& step) {
    FarEndOf(run, step).Takes = int(WholeNumber(step.Text, fdtWord));
}

void SentStep(TScenarioRun& run, const TScenarioStep& step) {
    QByteArray sent;
    for (const QByteArray& piece : std::exchange(FarEndOf(run, step).Sent, {})) sent += piece;
    const QString pattern = step.Text == u"nothing" ? QString() : HexPattern(step.Text);
    const QRegularExpression wanted(QRegularExpression::anchoredPattern(pattern));
    run.Expect(step, wanted.match(QString::fromLatin1(sent.toHex())).hasMatch(), BytesAsWritten(sent));
}
