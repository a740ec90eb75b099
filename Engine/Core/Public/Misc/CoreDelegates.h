#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Delegates/Delegate.h"
#include "Internationalization/Text.h"
#include "Math/MathFwd.h"

/** How urgent a message on the screen is. */
enum class EOnScreenMessageSeverity : uint8
{
	Info,
	Warning,
	Error,
};

using FSeverityMessageMap = TMultiMap<EOnScreenMessageSeverity, FText>;

/** Events that concern the whole process. All are broadcast on the game thread. */
class CORE_API FCoreDelegates
{
public:
	DECLARE_MULTICAST_DELEGATE(FSimpleEvent);
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnLoadedSaveGameChanged, bool /*bIsEditedSave*/);
	DECLARE_MULTICAST_DELEGATE_TwoParams(FOnPlayerLocationChanged, FVector, FRotator);

	static FSimpleEvent OnInit;
	static FSimpleEvent OnPostEngineInit;
	static FSimpleEvent OnFEngineLoopInitComplete;
	static FSimpleEvent OnBeginFrame;
	static FSimpleEvent OnEndFrame;
	static FSimpleEvent OnEnginePreExit;
	static FSimpleEvent OnPreExit;
	static FSimpleEvent OnExit;
	static FSimpleEvent ConfigReadyForUse;

	/** Broadcast when the platform shows or hides an overlay of its own above the game. */
	static TMulticastDelegate<void(bool)> OnSystemUIOverlayStateChanged;

	/** Asks all listeners for the messages that the screen shows in this frame. The stand-in has no screen, so only tests ask. */
	DECLARE_MULTICAST_DELEGATE_OneParam(FGetOnScreenMessagesDelegate, FSeverityMessageMap&);
	static FGetOnScreenMessagesDelegate OnGetOnScreenMessages;

	/** Broadcast when another save is loaded. The argument tells whether it was changed outside of the game. */
	static FOnLoadedSaveGameChanged LoadedSaveGameChanged;
	/** Broadcast when the local player's point of view has moved. */
	static FOnPlayerLocationChanged QVT_PlayerLocationChanged;

	/** Gives the public key, as exponent and modulus, with which the signatures of content archives are verified. */
	DECLARE_DELEGATE_TwoParams(FPakSigningKeysDelegate, TArray<uint8>& /*OutExponent*/, TArray<uint8>& /*OutModulus*/);
	static FPakSigningKeysDelegate& GetPakSigningKeysDelegate();
};
