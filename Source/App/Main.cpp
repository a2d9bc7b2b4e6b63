#include <QApplication>
#include <QLabel>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QLabel window(QStringLiteral("Vexmora"));
    window.resize(640, 480);
    window.show();
    return QApplication::exec();
}
