#pragma once
#include <QPainter>
#include <QPainterPath>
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

namespace sample {

inline QImage canvas(QSize size, QColor color) {
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(color);
    return image;
}

inline QImage logo() {
    QImage image = canvas({600, 200}, Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(QColor(0, 120, 140));
    painter.setPen(Qt::NoPen);
    painter.drawEllipse(10, 10, 180, 180);
    painter.setBrush(QColor(250, 180, 60));
    painter.drawRoundedRect(230, 60, 360, 80, 40, 40);
    return image;
}

inline QImage handwriting() {
    QImage image = canvas({900, 300}, Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(20, 30, 90), 9, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    QPainterPath path({40, 200});
    for (int i = 0; i < 7; ++i)
        path.cubicTo(80 + i * 110, -20 + i * 12, 60 + i * 110, 330 - i * 9, 140 + i * 110, 170 - i % 3 * 25);
    painter.drawPath(path);
    return image;
}

}  // namespace sample

/// A photo of one colour, to be found again in a document.
inline QImage photoOf(QColor color) {
    QImage image(1600, 1200, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

inline SampleJob::SampleJob() {
    AppSettings& shop = records.shop.settings;
    shop.businessName = "Nordlys Mobil & PC";
    shop.address = "Havnegade 12";
    shop.city = "8000 Aarhus C";
    shop.countryName = "Denmark";
    shop.phone = "+45 70 12 34 56";
    shop.email = "hej@nordlys.example";
    shop.website = "nordlys.example";
    shop.registrationNo = "DK12345678";
    shop.language = "en";
    shop.logoFile = "logo.png";
    shop.logoAspect = 3;
    records.shop.mediaFile = [folder = m_media.path()](const QString& name) { return folder + '/' + name; };
    addPicture("logo.png", sample::logo());
    addPicture("signature.png", sample::handwriting());

    records.customer = Customer{.name = "Søren Kjærgaard", .phone = "+45 20 30 40 50"};
    records.customer->email = "soren@example.dk";
    records.customer->address = "Møllevej 4, 8000 Aarhus C";
    records.device = Device{.type = DeviceType::phone, .brand = "Fairwind", .model = "Pocket 5"};
    records.device->serial = "356938035643809";
    records.device->os = DeviceOs::android;
    records.device->osVersion = "14";

    Job& job = records.job;
    job.number = "TL-2026-0142";
    job.technician = "Maja";
    job.problem = "Screen cracked after a fall, touch does not react in the lower third. Battery is empty by noon.";
    job.accessories = "Black case, SIM card stays with the customer";
    job.condition = "Scratches on the back, frame slightly bent at the top left";
    job.createdAt = DateTime::local(2026, 3, 5, 9, 41);
    job.unlockKind = UnlockKind::code;
    job.unlockCode = "739146";
    job.intakeTerms = {"The shop may open the device and test it.",
                       "I have a backup of my data, or accept that data may be lost."};
    job.intakeSignature = "signature.png";
    job.intakeSignedAt = DateTime::local(2026, 3, 5, 9, 44);
}

inline void SampleJob::addPicture(const QString& name, const QImage& image) const { image.save(m_media.filePath(name)); }
