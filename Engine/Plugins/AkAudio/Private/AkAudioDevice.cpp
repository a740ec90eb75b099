#include "AkAudioDevice.h"

FAkAudioDevice* FAkAudioDevice::Device = nullptr;
