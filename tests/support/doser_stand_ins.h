// What stands in for the far end of a doser line: the instrument, a character at a time, and the concentrator.
#pragma once

#include <array>
#include <functional>

#include <QByteArrayList>

// The line itself, the same behind both.
struct TStandInLine {
    bool Runs = false;
    int Load = 0;                 // as the protocol writes it
    std::array<int, 3> Shares{};  // in steps of 0.005 %
    std::array<int, 3> Masses{1000, 2000, 3000};
    int Lag = 0;  // so many calls of Work later the instrument notices that the belts have started or stopped

    void Work() {
        behind = Runs == noticed ? 0 : behind + 1;
        if (behind > Lag) noticed = on = Runs;
    }
    void Switch(bool to) { Runs = on = noticed = to; }  // at its panel
    void Toggle() { Runs = on = !(Lag > 0 ? on : Runs); }
    void LosePower() { Runs = noticed = on = false, Load = 0, Shares = Masses = {}; }
    int Status() const { return (Lag > 0 ? noticed : Runs) ? 0x18 : 0; }
    QByteArray Figures(int feeder) const {
        const size_t k = size_t(feeder - 1);
        return Digits(Masses.at(k), 8) + Digits(Shares.at(k), 4) + Digits(12600, 4);
    }
    static QByteArray Digits(int value, int count) {
        return QByteArray::number(quint32(value), 16).rightJustified(count, '0');
    }

private:
    bool on = false, noticed = false;
    int behind = 0;
};

class TStandInInstrument : public TStandInLine {
public:
    QByteArrayList Taken;  // the commands that it has carried out, without the questions
    bool Silent = false;   // it neither hears nor answers
    // Given what has been spelt so far and the answer to its last character; may spoil that.
    std::function<void(const QByteArray& spelt, QByteArray& answer)> Meddle;

    QByteArray Hear(char c) {
        if (Silent) return {};
        if (c == 'i') spelt.clear(), report.clear();
        spelt += c;
        const QByteArray text = spelt;
        QByteArray answer = c == '\x06' ? CarryOut() : report.isEmpty() ? QByteArray(1, c) : NextOfReport();
        if (Meddle) Meddle(text, answer);
        return answer;
    }

private:
    QByteArray CarryOut() {
        const QByteArray command = spelt.chopped(1);
        if (command.startsWith("d0")) {
            report = Digits(Status(), 2) + Figures(command.at(2) - '0') + 'g';
            return NextOfReport();
        }
        spelt.clear();
        if (command == "f0k") Toggle();
        if (command == "r0k") Masses = {};
        if (command.startsWith("l00")) Load = command.mid(3, 4).toInt(nullptr, 16);
        if (command.startsWith("p0")) Shares.at(size_t(command.at(2) - '1')) = command.mid(3, 4).toInt(nullptr, 16);
        if (command != "i") Taken << command;
        return "g";
    }

    QByteArray NextOfReport() {
        const QByteArray next = report.left(1);
        if (report.remove(0, 1).isEmpty()) spelt.clear();
        return next;
    }

    QByteArray spelt, report;
};

// It serves one line of three feeders.
class TStandInConcentrator : public TStandInLine {
public:
    static constexpr char Block = 2;
    QByteArray Taken;     // the codes of its commands
    bool Silent = false;  // it hears, but reports nothing
    int ReportedFeeders = 3;

    void Hear(const QByteArray& frame) {
        if (frame[0] == '\xFF' || frame[1] != Block) return;
        Taken += char('0' + frame[0]);
        if (frame[0] == 1 || frame[0] == 2) Runs = frame[0] == 1;
        if (frame[0] == 3) Shares.at(size_t(frame[2] - 1)) = frame.mid(3).toInt(nullptr, 16);
        if (frame[0] == 8) Load = frame[2] << 8 | frame[3] << 4 | frame[4];
    }

    QByteArray Report() {
        feeder = feeder % ReportedFeeders + 1;
        return Silent ? QByteArray() : QByteArray(1, Block) + char(feeder) + char(Status()) + Figures(feeder);
    }

private:
    int feeder = 0;
};
