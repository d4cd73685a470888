// The camera in front of real labels, as our own printing makes them.
#include <QPainterPath>
#include <QRandomGenerator>

#include "reports/job_documents.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "support/test_cameras.h"
#include "ui/jobs/jobs_page.h"
#include "ui/pages.h"

using namespace ui;

namespace {

class Scan : public DeskTest {
protected:
    Scan() {
        store->upsertCustomer({.id = "anna", .name = "Anna Berg"});
        store->upsertDevice({.id = "phone", .customerId = "anna", .brand = "Apple", .model = "iPhone 15", .serial = "SER-42"});
        jobId = store->createJob("anna", "phone", "Cracked").id;
    }
    QString number() { return store->job(jobId)->number; }

    QImage label(LabelSize size = LabelSize::brother62x29) {
        store->updateSettings([&](AppSettings& s) { s.labelSize = size; });
        return JobDoc(JobDoc::label).finish(*store, *store->job(jobId)).pages.toImage(0, 288);
    }

    /// How a label lies before the camera.
    struct Sight {
        const char* name;
        double width;  ///< of the label, in pixels of the picture
        double turned = 0, leaning = 0;
        double light = 1;
        LabelSize size = LabelSize::brother62x29;
    };
    QImage photoOf(const Sight& sight) {
        const QImage paper = label(sight.size);
        QImage photo(1280, 720, QImage::Format_RGB32);
        photo.fill(QColor(92, 74, 58));
        QPainter painter(&photo);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        QTransform place;
        place.translate(640, 360);
        place.rotate(sight.turned);
        place.rotate(sight.leaning, Qt::XAxis);
        place.scale(sight.width / paper.width(), sight.width / paper.width());
        place.translate(-paper.width() / 2.0, -paper.height() / 2.0);
        painter.setTransform(place);
        painter.drawImage(0, 0, paper);
        painter.end();
        QRandomGenerator grain(7);
        for (int y = 0; y < photo.height(); ++y)
            for (int x = 0; x < photo.width(); ++x) {
                const int noise = int(grain.bounded(13)) - 6;
                const auto dim = [&](int part) { return qBound(0, int(part * sight.light) + noise, 255); };
                const QRgb pixel = photo.pixel(x, y);
                photo.setPixel(x, y, qRgb(dim(qRed(pixel)), dim(qGreen(pixel)), dim(qBlue(pixel))));
            }
        photo.save(QString(TEST_OUTPUT "/scan_%1.png").arg(sight.name));
        return photo;
    }
    TestCameras cameras;
    QString jobId;
};

TEST_F(Scan, labelsAreReadAsPeopleHoldThem) {
    showDesk();
    const Sight sights[] = {
        {"straight", 700},
        {"tilted", 600, 24},
        {"upside_down", 600, 187},
        {"leaning", 700, -12, 40},
        {"dim", 700, 5, 0, 0.14},
        {"small", 210, 8},
        {"narrow_label", 420, -31, 20, 0.5, LabelSize::small57x32},
    };
    for (const Sight& sight : sights) {
        SCOPED_TRACE(sight.name);
        start(scanCode(&desk));
        cameras.show(photoOf(sight));
        EXPECT_TRUE(drive::waitUntil([&] { return ended; }));
        EXPECT_EQ(answer, number());
        Navigator::of(&desk).closeAll();
        drive::settle();
    }
}

TEST_F(Scan, anEmptySightWaitsAndABrokenCameraSaysSo) {
    showDesk();
    start(scanCode(&desk, "Join", "Hold it still"));
    QImage table(1280, 720, QImage::Format_RGB32);
    table.fill(QColor(92, 74, 58));
    cameras.show(table);
    drive::grab(desk, "scan_page");
    EXPECT_TRUE(shows("Join") && shows("Hold it still"));
    emit cameras.last->failed("in use");
    drive::settle();
    drive::grab(desk, "scan_failed");
    click("Cancel");
    EXPECT_TRUE(ended);
    EXPECT_FALSE(answer);
    EXPECT_FALSE(cameras.last) << "the camera is let go";
}

TEST_F(Scan, theJobsPageOpensTheJobOfALabel) {
    JobsPage page;
    drive::show(page);
    drive::click(page, "Scan job label");
    cameras.show(photoOf({"jobs_page", 600}));
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(page, number()) && !cameras.last; }));
    Navigator::of(&page).closeAll();
    drive::settle();
}

}  // namespace
