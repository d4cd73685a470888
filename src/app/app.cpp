#include "app/app.h"

#include <QApplication>
#include <QWidget>

int runTinkerloft(int argc, char** argv) {
    QApplication app(argc, argv);
    QWidget window;
    window.show();
    return QApplication::exec();
}
