/*
 * Prepares the process before the application object exists, and enters the event loop only if
 * both initialisation steps succeed.
 */
#include "App/Startup.h"
#include "App/Vexmora4App.h"
#include "MIDI/Playback/MidiPlayback.h"

int main(int argc, char** argv)
{
    vx::PrepareProcess(argc, argv);
    vx::CVexmora4App application(argc, argv);
    if (application.InitApplication() && application.InitInstance()) {
        vx::OpenSoundDevicesAhead();
        application.Run();
    }
    return 0;
}
