/*
 * Gives the engine-wide events their storage, one shared object for each, on which code binds
 * handlers and broadcasts. Most are plain static members, constructed when the library's static
 * objects are initialised. The signing-key delegate is created on the first call instead, so a
 * static object elsewhere can bind it whatever the initialisation order.
 */
#include "Misc/CoreDelegates.h"

#include "Math/UnrealMath.h"

FCoreDelegates::FSimpleEvent FCoreDelegates::OnInit;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnPostEngineInit;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnFEngineLoopInitComplete;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnBeginFrame;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnEndFrame;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnEnginePreExit;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnPreExit;
FCoreDelegates::FSimpleEvent FCoreDelegates::OnExit;
FCoreDelegates::FSimpleEvent FCoreDelegates::ConfigReadyForUse;
TMulticastDelegate<void(bool)> FCoreDelegates::OnSystemUIOverlayStateChanged;
FCoreDelegates::FGetOnScreenMessagesDelegate FCoreDelegates::OnGetOnScreenMessages;
FCoreDelegates::FOnLoadedSaveGameChanged FCoreDelegates::LoadedSaveGameChanged;
FCoreDelegates::FOnPlayerLocationChanged FCoreDelegates::QVT_PlayerLocationChanged;

FCoreDelegates::FPakSigningKeysDelegate& FCoreDelegates::GetPakSigningKeysDelegate()
{
	static FPakSigningKeysDelegate& Delegate = *new FPakSigningKeysDelegate(); // never destroyed, because static objects bind it
	return Delegate;
}
