#pragma once
#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

/// Shell scripts that play the outside tools, and so the phones. Nothing else is found while they live.
class StandInTools {
public:
    StandInTools() { qputenv("PATH", folder.path().toLocal8Bit()); }
    ~StandInTools() { qputenv("PATH", m_before); }

    void write(const QString& name, const QByteArray& text) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    /// A tool that answers by its arguments: pairs of a shell pattern and what is done then. It stands in its own folder.
    void tool(const QString& name, const QList<std::pair<QByteArray, QByteArray>>& answers) {
        QByteArray script = "#!/bin/sh\nPATH=/usr/bin:/bin\ncase \"$*\" in\n";
        for (const auto& [arguments, answer] : answers) script += arguments + ") " + answer + " ;;\n";
        write(name, script + "*) exit 1 ;;\nesac\n");
    }

    QTemporaryDir folder;

private:
    const QByteArray m_before = qgetenv("PATH");
};
