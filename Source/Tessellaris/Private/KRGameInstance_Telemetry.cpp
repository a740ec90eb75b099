/*
 * Starts and stops the telemetry service and feeds it states and events. InitGameAnalytics checks
 * the player's setting, works out store and account, and hands both to InitTelemetry, which
 * creates the instance and starts it or tears it down again. The instance lives in the game
 * instance, and other code reaches it through GetTelemetryInstanceFromWorld, which may return
 * null. The submit methods therefore do nothing while telemetry is off.
 */
#include "KRGameInstance.h"

#include "Engine/World.h"
#include "GameFramework/GameUserSettings.h"
#include "HAL/PlatformMisc.h"
#include "Internationalization/Internationalization.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "KRTelemetryEvent.h"
#include "LauncherInfo.h"
#include "Misc/EngineVersion.h"
#include "Modules/ModuleManager.h"
#include "OnlineIntegrationSubsystem.h"
#include "Player/KRLocalPlayer.h"
#include "Settings/KRGameUserSettings.h"

namespace
{
	/** The telemetry service takes 7-bit texts only. */
	FString ToAscii( FString Text )
	{
		for( TCHAR& Character : Text )
		{
			// Each character outside the range becomes one question mark, so "Zoë" turns into
			// "Zo?". Text is a copy, and the caller's string stays as it is.
			Character = Character < 128 ? Character : TEXT( '?' );
		}
		return Text;
	}

	/** The store that the game was started from, if it is known and knows the player. */
	FString FindPlatform( bool IsPlayerIdValid )
	{
		const bool IsEpic = GLauncherId.Equals( LAUNCHER_ID_EPIC, ESearchCase::IgnoreCase );
		const bool IsSteam = GLauncherId.Equals( LAUNCHER_ID_STEAM, ESearchCase::IgnoreCase );
		if( !IsEpic && !IsSteam )
		{
			UE_LOG( LogGame, Warning, TEXT( "Telemetry, invalid launcher id." ) );
			return FString();
		}
		if( !IsPlayerIdValid )
		{
			UE_LOG( LogGame, Warning, TEXT( "Telemetry, invalid player id for %s." ), IsEpic ? TEXT( "epic" ) : TEXT( "steam" ) );
			return FString();
		}
		return GLauncherId;
	}
}

void UKRGameInstance::InitGameAnalytics()
{
	const UKRGameUserSettings* UserSettings = UKRGameUserSettings::GetKRGameUserSettings();
	// Missing settings count as a refusal: without a readable choice of the player nothing is
	// started or sent.
	if( !UserSettings || !UserSettings->GetBoolOptionValue( TEXT( "KR.SendGameplayData" ) ) )
	{
		UE_LOG( LogGame, Log, TEXT( "Telemetry, disabled, service not started." ) );
		return;
	}
	UE_LOG( LogGame, Log, TEXT( "Telemetry, starting service." ) );

	FString Platform, PlayerId;
	if( !Cast<UKRLocalPlayer>( GetFirstGamePlayer() ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Telemetry, no local player found." ) );
	}
	else
	{
		const ULocalUserInfo* User = GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState()->GetFirstUser();
		// Without a user the default account id is invalid, which makes FindPlatform return an
		// empty platform.
		const UE::Online::FAccountId AccountId = User ? User->GetAccountId( UE::Online::EOnlineServices::Platform ) : UE::Online::FAccountId();
		PlayerId = UE::Online::ToString( AccountId );
		Platform = FindPlatform( AccountId.IsValid() );
	}

	InitTelemetry( TEXT( "Brassmeadows" ), FString::Printf( TEXT( "%u" ), FEngineVersion::Current().GetChangelist() ), Platform, PlayerId );
}

bool UKRGameInstance::InitTelemetry( const FString& GameName, const FString& Version, const FString& Platform, const FString& PlayerId )
{
	mTelemetryInstance = UZUZedivodav::CreateTelemetryInstance( this );
	// Both members refer to the same instance. Set and clear them together, as ShutdownTelemetry
	// does.
	mTelemetryInstanceObject = mTelemetryInstance;
	if( !mTelemetryInstance )
	{
		UE_LOG( LogGame, Warning, TEXT( "Telemetry instance could not be created." ) );
		return false;
	}

	// Platform and player id belong together: the service starts with neither or with both. If
	// just one is set, no branch applies and the new instance is shut down below.
	if( Platform.IsEmpty() && PlayerId.IsEmpty() )
	{
		if( mTelemetryInstance->Start( GameName, Version ) )
		{
			UE_LOG( LogGame, Log, TEXT( "Telemetry instance started without a platform." ) );
			return true;
		}
	}
	else if( !Platform.IsEmpty() && !PlayerId.IsEmpty() )
	{
		// The order matters: the identity is set before Start, and the first call that fails skips
		// the rest. The service gets the ASCII forms, while the log shows the platform as it was
		// passed in.
		if( mTelemetryInstance->SetOnlinePlatformIdentifier( ToAscii( Platform ) ) && mTelemetryInstance->SetOnlinePlatformUserId( ToAscii( PlayerId ) )
			&& mTelemetryInstance->Start( GameName, Version ) )
		{
			UE_LOG( LogGame, Log, TEXT( "Telemetry instance started with a valid platform '%s'." ), *Platform );
			return true;
		}
	}

	// Every failure after creation ends here, so no instance that failed to start stays behind for
	// GetTelemetryInstanceFromWorld to hand out.
	ShutdownTelemetry();
	return false;
}

void UKRGameInstance::ShutdownTelemetry()
{
	if( mTelemetryInstance )
	{
		mTelemetryInstance->DestroyTelemetryInstance();
		mTelemetryInstance = nullptr;
		mTelemetryInstanceObject = nullptr;
		UE_LOG( LogGame, Log, TEXT( "Telemetry instance was shut down successfully." ) );
	}
}

void UKRGameInstance::SubmitModTelemetry() const
{
	if( UZUZedivodav* Telemetry = GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		// This is the state at the moment of the call. A module that is loaded later does not
		// change what was reported.
		Telemetry->SetStateBool( TEXT( "using_mods" ), FModuleManager::Get().IsModuleLoaded( TEXT( "ZML" ) ) );
	}
}

void UKRGameInstance::SubmitNetModeTelemetry( UWorld* world ) const
{
	if( UZUZedivodav* Telemetry = GetTelemetryInstanceFromWorld( world ) )
	{
		Telemetry->SetStateString( TEXT( "mp_state" ), TEXT( "dedicated server" ) );
	}
}

void UKRGameInstance::SubmitGameStartTelemetry() const
{
	SubmitTelemetryEvent( GetWorld(), TEXT( "game_start" ),
		[]( UDJSONObject& event )
		{
			FInternationalization& Cultures = FInternationalization::Get();
			const UGameUserSettings* const UserSettings = UGameUserSettings::GetGameUserSettings();
			const FIntPoint Resolution = UserSettings ? UserSettings->GetScreenResolution() : FIntPoint::ZeroValue;

			event.AddStringField( TEXT( "os_language" ), Cultures.GetDefaultCulture()->GetName() );
			event.AddStringField( TEXT( "game_language" ), Cultures.GetCurrentLanguage()->GetName() );
			event.AddStringField( TEXT( "cpu" ), FPlatformMisc::GetCPUBrand() );
			event.AddStringField( TEXT( "gpu" ), FPlatformMisc::GetPrimaryGPUBrand() );
			// Without user settings the null text is sent, because "0x0" would look like a
			// measured resolution. Otherwise the form is "1920x1080".
			event.AddStringField( TEXT( "screen_res" ), UserSettings ? FString::Printf( TEXT( "%ix%i" ), Resolution.X, Resolution.Y ) : FString( KRNullText ) );
		} );
}

UZUZedivodav* UKRGameInstance::GetTelemetryInstanceFromWorld( UWorld* World )
{
	// A null world, or one whose game instance has another class, gives null, so callers must test
	// the result.
	const UKRGameInstance* GameInstance = World ? Cast<UKRGameInstance>( World->GetGameInstance() ) : nullptr;
	return GameInstance ? GameInstance->mTelemetryInstance : nullptr;
}
