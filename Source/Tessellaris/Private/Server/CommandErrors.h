#pragma once

#include "CoreGlobals.h"
#include "GameFramework/PlayerController.h"
#include "Misc/OutputDeviceRedirector.h"

/**
 * Collects the first warnings and errors that the game thread logs while this object lives, and then shows them to an administrator, who cannot read the
 * server's log in the game.
 */
class FCommandErrors final : public FOutputDevice
{
public:
	explicit FCommandErrors( APlayerController& administrator )
		: Administrator( &administrator )
	{
		GLog->AddOutputDevice( this );
	}

	~FCommandErrors() override
	{
		GLog->RemoveOutputDevice( this );
		if( !Lines.IsEmpty() && Administrator.IsValid() )
		{
			Administrator->ClientMessage( TEXT( "Server: " ) + FString::Join( Lines, TEXT( "\n" ) ) );
		}
	}

	void Serialize( const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category ) override
	{
		constexpr int32 MaxLines = 10;
		if( IsInGameThread() && Verbosity <= ELogVerbosity::Warning && Lines.Num() < MaxLines )
		{
			Lines.Add( V );
		}
	}

private:
	TWeakObjectPtr<APlayerController> Administrator;
	TArray<FString> Lines;
};
