// The exceptions of the system: thrown where a fault happens, caught at the boundary that can go on without the failed
// part (one function block, one screen element, one package). Messages are ready to be shown to an operator.
#pragma once

#include <exception>
#include <source_location>

#include <QString>

class EError : public std::exception {
public:
    explicit EError(const QString& message) : Message(message), utf8(message.toUtf8()) {}
    const char* what() const noexcept override { return utf8.constData(); }

    const QString Message;

private:
    QByteArray utf8;
};

// A broken rule of the program or of the data that it was given; names the place that noticed it.
class EAssert : public EError {
public:
    explicit EAssert(const QString& text, std::source_location place = std::source_location::current());
};

// Ends an operation whose failure has already been shown: whoever catches it stays silent.
class EAbort : public EError {
public:
    EAbort() : EError(QStringLiteral("Operation aborted")) {}
};

// A fault that comes again and again, and has been told.
class EToldBefore : public EError {
public:
    EToldBefore() : EError(QStringLiteral("Told before")) {}
};

class ERangeError : public EError {
    using EError::EError;
};  // a value or an index outside its limits
class EZeroDivide : public EError {
    using EError::EError;
};  // a field supplied the divisor 0
class EConvertError : public EError {
    using EError::EError;
};  // a text that is no number, no date ...
class EInOutError : public EError {
    using EError::EError;
};  // a file or a stream failed

// Assert(ok) or Assert(ok, text). A macro, so that the text is made only when somebody will read it.
#define Assert(ok, ...) ((ok) ? void() : throw EAssert(QString(__VA_ARGS__)))
