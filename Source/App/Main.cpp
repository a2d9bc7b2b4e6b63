#include "App/Drawings/DrawingApp.h"

int main(int argc, char** argv)
{
    QCoreApplication::setOrganizationName(QStringLiteral("Vexmora"));
    return vx::CDrawingApp(argc, argv).Execute();
}
