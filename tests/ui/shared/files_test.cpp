/*
 * Checks how files chosen in a dialog reach the program: their content is read at once, and
 * problems are told in plain words. Chooser supplies the paths a user would have picked, and real
 * files are written for them.
 */
#include "util/files.h"

#include <QBuffer>

#include "support/ui_fixture.h"

using namespace ui;

namespace {

class Files : public ScreenTest {
protected:
    QString file(const QString& name, const QByteArray& content) {
        writeFile(path(name), content);
        return path(name);
    }
    Chooser chooser;
    QWidget window;
};

TEST_F(Files, areReadWhenTheyAreChosen) {
    // No paths are set yet, as when the dialog is cancelled, and the result is empty instead of an
    // error.
    EXPECT_FALSE(await(pickFile(&window, spreadsheetFiles())));
    chooser.paths = {file("list.csv", "a;b")};
    const auto picked = await(pickFile(&window, spreadsheetFiles()));
    ASSERT_TRUE(picked);
    EXPECT_EQ(picked->name, "list.csv");
    EXPECT_EQ(picked->bytes, "a;b");

    // Content and extension are joined to compare both. Extensions become small letters, jpeg
    // becomes jpg, and a file without one is taken as jpg.
    chooser.paths = {file("IMG_1.PNG", "1"), file("photo.jpeg", "2"), file("scan", "3"), file("x.HEIC", "4")};
    QStringList photos;
    for (const PickedPhoto& photo : await(pickPhotos(&window))) photos << photo.bytes + photo.extension;
    EXPECT_EQ(photos, QStringList({"1png", "2jpg", "3jpg", "4heic"}));
}

TEST_F(Files, aPhotoThatNoPaperCanShowIsToldAtOnce) {
    QByteArray png;
    QBuffer target(&png);
    QImage(4, 4, QImage::Format_RGB32).save(&target, "PNG");
    const char* const told = "This image could not be read. Use a PNG or JPG file.";
    drive::show(window);
    // It is a PNG under the name of a JPG. No complaint comes, so the content counts and not the
    // name.
    chooser.paths = {file("good.jpg", png)};
    await(pickPhotos(&window));
    EXPECT_FALSE(drive::shows(window, told));
    chooser.paths << file("IMG_2041.HEIC", "\0\0\0 ftypheic");
    EXPECT_EQ(await(pickPhotos(&window)).size(), 2) << "it is kept all the same";
    EXPECT_TRUE(drive::shows(window, told));
}

TEST_F(Files, sayWhyAPhotoCannotBeAdded) {
    chooser.paths = {path("gone.jpg")};
    try {
        await(pickPhotos(&window));
        // Reached only if the missing file raised no error.
        ADD_FAILURE();
    } catch (...) {
        EXPECT_TRUE(photoErrorMessage(std::current_exception()).startsWith("Could not add photo: The file could not be read"));
    }
#ifdef _WIN32
    const int denied = 5;
#else
    const int denied = EACCES;
#endif
    // The error carries only a path and a text, so the system's own wording for "access denied" is
    // what marks a refusal. The number for it differs between Windows and the rest.
    const auto refused = std::make_exception_ptr(FileError("a.jpg", qt_error_string(denied)));
    EXPECT_TRUE(photoErrorMessage(refused).startsWith("Tinkerloft may not use the camera or photos."));
}

}  // namespace
