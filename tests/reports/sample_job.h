#pragma once
#include <QTemporaryDir>

#include "reports/job_documents.h"

/// A job as a busy shop has it, with its pictures in a folder of their own.
class SampleJob {
public:
    SampleJob();
    void addPicture(const QString& name, const QImage& image) const;

    JobRecords records;

private:
    QTemporaryDir m_media;
};

/// A photo of one colour, to be found again in a document.
QImage photoOf(QColor color);
