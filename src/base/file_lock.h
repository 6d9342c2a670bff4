// Lets one program at a time have something: a folder of settings, the files of a plant. The lock is the kernel's and
// ends with its process, however that ends; the file that stays behind means nothing.
#pragma once

#include <chrono>

#include <QFile>

class TFileLock {
public:
    // "patience": how long to wait for a process that is just ending.
    explicit TFileLock(const QString& fileName, std::chrono::milliseconds patience = {});
    bool Taken() const { return taken; }  // false only while another living process has it

private:
    QFile file;
    bool taken = true;
};
