/*
 * Shows pages of diagnostic text that are rebuilt once a second while the widget is on the screen.
 * Adding the widget starts a looping timer, and each tick runs UpdateDebugOverlay, which picks the
 * page by mDebugOverlayType, collects its lines in an array and passes them to
 * UpdateDebugOverlayData. The page methods append to that array, so the order of their calls is
 * the order on the screen. Data whose source is missing is left out or replaced by a short
 * message.
 */
#include "UI/KRDebugOverlayWidget.h"

#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "EnumName.h"
#include "GameFramework/Pawn.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameRulesSubsystem.h"
#include "KRGameState.h"
#include "KRVersionFunctionLibrary.h"
#include "Map/KRMapArea.h"
#include "Misc/App.h"
#include "Modules/ModuleManager.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRLocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Resources/KRItemDescriptor.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRGameUserSettings.h"
#include "ShoppingList/KRShoppingListComponent.h"
#include "ShoppingList/KRShoppingListObject.h"
#include "Tessellaris.h"
#include "TimerManager.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDebugOverlayWidget )

namespace
{
	constexpr float SecondsBetweenOverlayUpdates = 1.f;

	// The two overloads differ in their result: a bool gives a literal that goes straight into
	// Printf, an enum gives an FString that needs the * operator there.
	const TCHAR* ToOverlayText( bool value ) { return value ? TEXT( "True" ) : TEXT( "False" ); }

	template<class EnumType> FString ToOverlayText( EnumType value ) { return GetEnumName( value ); }

	void AppendBuildLines( TArray<FString>& lines )
	{
		const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
		lines.Add( UKRVersionFunctionLibrary::GetVersionString() );
		lines.Add( FString::Printf( TEXT( "Game Version: %s" ), *ToOverlayText( UKRVersionFunctionLibrary::GetGameVersion() ) ) );
		lines.Add( FString::Printf( TEXT( "Is Public Build: %s" ), ToOverlayText( UKRVersionFunctionLibrary::IsPublicBuild() ) ) );
		// Mods count as in use when the module of this name is loaded, whether or not any
		// particular mod is active.
		lines.Add( FString::Printf( TEXT( "Is Using Mods: %s" ), ToOverlayText( FModuleManager::Get().IsModuleLoaded( TEXT( "ZML" ) ) ) ) );
		lines.Add( FString::Printf( TEXT( "Graphics API: %s" ), *FApp::GetGraphicsRHI() ) );
		if( Settings )
		{
			lines.Add( FString::Printf( TEXT( "Config Graphics Api: %s" ), *ToOverlayText( Settings->GetCurrentConfigGraphicsAPI() ) ) );
		}
		// A default string is empty and serves as a blank line between the sections.
		lines.AddDefaulted();
	}

	void AppendSessionLines( const UWorld& world, TArray<FString>& lines )
	{
		const AKRGameState* const GameState = AKRGameState::Get( &world );
		if( !GameState )
		{
			return;
		}
		const auto ToTime = []( double seconds ) { return UKRBlueprintFunctionLibrary::SecondsToTimeString( static_cast<float>( seconds ) ); };
		lines.Add( FString::Printf( TEXT( "Total Play Time: %s" ), *ToTime( GameState->GetTotalPlayDuration() ) ) );
		// This is the world time of the server, which a client estimates, so host and clients show
		// about the same value even if a client joined late.
		lines.Add( FString::Printf( TEXT( "Session Play Time: %s" ), *ToTime( GameState->GetServerWorldTimeSeconds() ) ) );
		lines.Add( FString::Printf( TEXT( "Session Name: %s" ), *GameState->GetSessionName() ) );
		lines.Add( FString::Printf( TEXT( "Is Creative Mode Enabled: %s" ), ToOverlayText( GameState->IsCreativeModeEnabled() ) ) );
	}

	/** Lists the bytes in a second that the connections may send: on the host those of all clients, on a client its own. */
	void AppendNetSpeedLines( const APlayerController& player, TArray<FString>& lines )
	{
		const UKRLocalPlayer* const LocalPlayer = Cast<UKRLocalPlayer>( player.GetLocalPlayer() );
		if( !LocalPlayer )
		{
			return;
		}
		// Without authority this is a client, which knows just its own connection.
		if( !player.HasAuthority() )
		{
			lines.Add( FString::Printf( TEXT( "Current Net Speed: %d" ), LocalPlayer->CurrentNetSpeed ) );
			return;
		}
		int32 Index = 0;
		// Index also advances for controllers that are skipped below. If the host's own controller
		// comes first, it takes 0 and the first remote player is listed as "Client 1".
		for( FConstPlayerControllerIterator It = player.GetWorld()->GetPlayerControllerIterator(); It; ++It, ++Index )
		{
			const APlayerController* const Other = It->Get();
			// Player is null for a controller that has no connection behind it, and the host's own
			// controller is no client.
			if( Other && !Other->IsLocalController() && Other->Player )
			{
				lines.Add( FString::Printf( TEXT( "Client %d Current Net Speed: %d" ), Index, Other->Player->CurrentNetSpeed ) );
			}
		}
	}

	void AppendPlayerLines( const AKRPlayerController& player, TArray<FString>& lines )
	{
		FVector Location;
		FRotator Rotation;
		// These are the location and rotation of the view, so with a camera away from the pawn
		// they differ from those of the pawn.
		player.GetPlayerViewPoint( Location, Rotation );
		lines.AddDefaulted();
		lines.Add( FString::Printf( TEXT( "Player Location: X=%3.0f Y=%3.0f Z=%3.0f" ), Location.X, Location.Y, Location.Z ) );
		lines.Add( FString::Printf( TEXT( "Player Rotation: P=%.0f Y=%.0f R=%.0f" ), Rotation.Pitch, Rotation.Yaw, Rotation.Roll ) );
		if( const APawn* const Pawn = player.GetPawn() )
		{
			// One km/h is 100000 cm in 3600 s, about 27.78 cm/s. A velocity of 1000 cm/s is
			// therefore shown as 36 km/h.
			constexpr float CentimetresPerSecondInOneKmh = 27.777779f;
			lines.Add( FString::Printf( TEXT( "Player Velocity: %.0f km/h" ), Pawn->GetVelocity().Size() / CentimetresPerSecondInOneKmh ) );
		}
		lines.AddDefaulted();
		// The area is a class, not an object, and it may be null, in which case the line is left
		// out.
		if( const TSubclassOf<UKRMapArea> Area = player.GetCurrentMapArea() )
		{
			lines.Add( FString::Printf( TEXT( "Area: %s" ), *UKRMapArea::GetAreaDisplayName( Area ).ToString() ) );
		}
	}

	void AppendRuleLines( const AKRPlayerState* playerState, UWorld& world, TArray<FString>& lines )
	{
		// The state may be null, for instance while the owning player is missing; the rules of the
		// world are then listed alone.
		if( playerState )
		{
			lines.Add( FString::Printf( TEXT( "Creature Hostility Mode: %s" ), *ToOverlayText( playerState->GetCreatureHostility() ) ) );
			playerState->GetPlayerRules().AppendDebugData( lines );
		}
		if( const AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( &world ) )
		{
			Rules->GetDebugOverlayData( lines );
		}
	}

	void AppendProgressLines( UWorld& world, TArray<FString>& lines )
	{
		if( const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( &world ) )
		{
			const UKROnboardingStep* const Step = Tutorial->GetCurrentOnboardingStep();
			lines.Add( FString::Printf( TEXT( "Hub is Built: %s" ), ToOverlayText( Tutorial->HasTradingpostBeenBuilt() ) ) );
			lines.Add( FString::Printf( TEXT( "Tutorial is Complete: %s" ), ToOverlayText( Tutorial->GetIsTutorialCompleted() ) ) );
			// Without a current step the line reads "None (-1.000000)", as GetNameSafe accepts
			// null and -1 replaces the priority.
			lines.Add( FString::Printf( TEXT( "Current onboarding step: %s (%f)" ), *GetNameSafe( Step ), Step ? Step->mPriority : -1.f ) );
		}
		const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( &world );
		// A missing manager and a missing phase are treated alike: both leave out the two lines.
		if( const UKRGamePhase* const Phase = Phases ? Phases->GetCurrentGamePhase() : nullptr )
		{
			lines.Add( FString::Printf( TEXT( "Current Phase: %s" ), *Phase->mDisplayName.ToString() ) );
			lines.Add( FString::Printf( TEXT( "Last Tier of Current Phase: %d" ), Phase->mLastTierOfPhase ) );
		}
		if( const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( &world ) )
		{
			// Both numbers are padded to two digits, so 7 hours and 5 minutes read "07:05".
			lines.Add( FString::Printf( TEXT( "Time of Day: %02d:%02d" ), Time->GetHours(), Time->GetMinutes() ) );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// On the screen

void UKRDebugOverlayWidget::AddToViewport( int32 zOrder )
{
	Super::AddToViewport( zOrder );
	// The timer has to start after the base class has added the widget. KickOffUpdateTimer updates
	// at once, and that update would stop the timer again if the widget were not yet in the
	// viewport.
	KickOffUpdateTimer();
}

bool UKRDebugOverlayWidget::AddToPlayerScreen( int32 zOrder )
{
	const bool IsAdded = Super::AddToPlayerScreen( zOrder );
	// Started even when adding failed; if the widget is then not in the viewport, the first update
	// stops the timer.
	KickOffUpdateTimer();
	return IsAdded;
}

void UKRDebugOverlayWidget::RemoveFromParent()
{
	Super::RemoveFromParent();
	StopUpdateTimer();
}

void UKRDebugOverlayWidget::KickOffUpdateTimer()
{
	UWorld* const World = GetWorld();
	// An active timer is left alone, so adding the widget twice neither restarts the interval nor
	// creates a second timer.
	if( World && !World->GetTimerManager().IsTimerActive( mUpdateTimerHandle ) )
	{
		World->GetTimerManager().SetTimer( mUpdateTimerHandle, this, &UKRDebugOverlayWidget::UpdateDebugOverlay, SecondsBetweenOverlayUpdates, true );
		// The looping timer fires for the first time after a full interval, so the text is filled
		// here. This comes after SetTimer because the update may need to clear the timer.
		UpdateDebugOverlay();
	}
}

void UKRDebugOverlayWidget::StopUpdateTimer()
{
	if( UWorld* const World = GetWorld() )
	{
		// Clearing also invalidates the handle, so KickOffUpdateTimer can start a new timer when
		// the widget is shown again.
		World->GetTimerManager().ClearTimer( mUpdateTimerHandle );
	}
}

void UKRDebugOverlayWidget::SetDebugOverlayType( EDebugOverlayType type )
{
	mDebugOverlayType = type;
	// The new page appears at once instead of up to a second later, when the timer next fires.
	UpdateDebugOverlay();
}

void UKRDebugOverlayWidget::UpdateDebugOverlay()
{
	// Covers a widget that left the viewport by a way other than RemoveFromParent. Just the timer
	// stops; the page is still built this once, so a type set before the widget is shown also
	// reaches UpdateDebugOverlayData.
	if( !IsInViewport() )
	{
		StopUpdateTimer();
	}
	TArray<FString> Lines;
	switch( mDebugOverlayType )
	{
	case EDebugOverlayType::DOT_Default: GetDefaultOverlayData( Lines ); break;
	case EDebugOverlayType::DOT_Story: GetStoryOverlayData( Lines ); break;
	case EDebugOverlayType::DOT_Options: GetOptionsOverlayData( Lines ); break;
	case EDebugOverlayType::DOT_Statistics: GetStatisticsOverlayData( Lines ); break;
	case EDebugOverlayType::DOT_ShoppingList: GetShoppingListOverlayData( Lines ); break;
	case EDebugOverlayType::DOT_AdvancedGameSettings: GetAdvancedGameSettingsOverlayData( Lines ); break;
	case EDebugOverlayType::DOT_OnlineInfo: GetOnlineInfoOverlayData( Lines ); break;
	default: Lines.Add( TEXT( "Unsupported debug overlay type" ) ); break;
	}
	UpdateDebugOverlayData( Lines );
}

// ---------------------------------------------------------------------------------------------------------------------
// Pages

void UKRDebugOverlayWidget::GetDefaultOverlayData( TArray<FString>& out_debugOverlayData )
{
	UWorld* const World = GetWorld();
	const APlayerController* const Player = GetOwningPlayer();
	AppendBuildLines( out_debugOverlayData );
	// The test is authority, so a game without network also reads "Server", while a missing player
	// reads "Client".
	out_debugOverlayData.Add( FString::Printf( TEXT( "Playing as %s" ), Player && Player->HasAuthority() ? TEXT( "Server" ) : TEXT( "Client" ) ) );
	if( World )
	{
		AppendSessionLines( *World, out_debugOverlayData );
	}
	if( Player )
	{
		AppendNetSpeedLines( *Player, out_debugOverlayData );
	}
	// The cast gives null both for no player and for a controller of another class, so the lines
	// about the player need no further test.
	if( const AKRPlayerController* const GamePlayer = Cast<AKRPlayerController>( Player ) )
	{
		AppendPlayerLines( *GamePlayer, out_debugOverlayData );
	}
	if( World )
	{
		// World and player are tested apart: without a player the rules and the progress of the
		// world are still listed.
		AppendRuleLines( Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr, *World, out_debugOverlayData );
		AppendProgressLines( *World, out_debugOverlayData );
	}
	out_debugOverlayData.Add( FString::Printf( TEXT( "Is using legacy conveyor renderer: %s" ), GUseLegacyConveyorRenderer ? TEXT( "Yes" ) : TEXT( "No" ) ) );
}

void UKRDebugOverlayWidget::GetStoryOverlayData( TArray<FString>& out_debugOverlayData )
{
	// The lines are written by the subsystem itself; a new story value to show belongs in its
	// GetStoryDebugData, not here.
	if( const AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() ) )
	{
		Story->GetStoryDebugData( out_debugOverlayData );
	}
	else
	{
		out_debugOverlayData.Add( TEXT( "Story subsystem is not avaialable" ) );
	}
}

void UKRDebugOverlayWidget::GetOptionsOverlayData( TArray<FString>& out_debugOverlayData )
{
	if( const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->GetOptionsDebugData( out_debugOverlayData );
	}
	else
	{
		out_debugOverlayData.Add( TEXT( "Game user settings is not available" ) );
	}
}

void UKRDebugOverlayWidget::GetStatisticsOverlayData( TArray<FString>& out_debugOverlayData )
{
	if( const AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
	{
		Statistics->GetStatisticsDebugData( out_debugOverlayData );
	}
	else
	{
		out_debugOverlayData.Add( TEXT( "Statistics subsystem is not avaialable" ) );
	}
}

void UKRDebugOverlayWidget::GetShoppingListOverlayData( TArray<FString>& out_debugOverlayData )
{
	// The templated getter gives null for a controller of another class. Together with the next
	// line, every missing link ends in the one "NoPlayerState" message.
	const AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>();
	const AKRPlayerState* const State = Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr;
	if( !State )
	{
		out_debugOverlayData.Add( TEXT( "NoPlayerState" ) );
		return;
	}
	const UKRShoppingListComponent& List = *State->GetShoppingListComponent();
	TArray<UKRShoppingListObject*> Objects;
	List.GetShoppingListObjects( Objects );
	// The two headings are added even when the list is empty, which tells an empty list from a
	// missing player state.
	out_debugOverlayData.Add( TEXT( "SHOPPING LIST OBJECTS" ) );
	for( const UKRShoppingListObject* const Object : Objects )
	{
		out_debugOverlayData.Add( FString::Printf( TEXT( "%s - %d" ), *Object->GetShoppingListNameAsString(), Object->GetAmount() ) );
	}
	out_debugOverlayData.Add( TEXT( "COST" ) );
	// The cost is asked of the component rather than added up from the objects above. An item with
	// amount 3 appears as its name followed by " - 3".
	for( const FItemAmount& Cost : List.GetShoppingListCost() )
	{
		out_debugOverlayData.Add( FString::Printf( TEXT( "%s - %d" ), *UKRItemDescriptor::GetItemName( Cost.ItemClass ).ToString(), Cost.Amount ) );
	}
}

void UKRDebugOverlayWidget::GetAdvancedGameSettingsOverlayData( TArray<FString>& out_debugOverlayData )
{
	const UWorld* const World = GetWorld();
	// Without a world or its subsystem this page stays empty; unlike the story, options and
	// statistics pages, it adds no message.
	if( const UKRAdvancedGameSettings* const Settings = World ? World->GetSubsystem<UKRAdvancedGameSettings>() : nullptr )
	{
		Settings->GetDebugData( out_debugOverlayData );
	}
}

void UKRDebugOverlayWidget::GetOnlineInfoOverlayData( TArray<FString>& out_debugOverlayData )
{
	const UWorld* const World = GetWorld();
	const UGameInstance* const GameInstance = World ? World->GetGameInstance() : nullptr;
	const UCommonUserSubsystem* const Users = GameInstance ? GameInstance->GetSubsystem<UCommonUserSubsystem>() : nullptr;
	if( !Users || !Users->GetUserInfoForLocalPlayerIndex( 0 ) )
	{
		out_debugOverlayData.Add( TEXT( "No online integration" ) );
	}
}
