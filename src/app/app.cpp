#include "app/app.h"

#include <QApplication>

#include "ui/frame/program.h"

int runTinkerloft(int argc, char** argv) {
    QApplication app(argc, argv);
    return ui::Program().run();
}
