#include "App/Drawings/DrawingApp.h"

int main(int argc, char** argv) { return vx::RunDrawings(argc, argv); }
