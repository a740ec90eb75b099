/*
 * Describes in one line what the player is doing, as a display token, a text and a list of
 * properties. GetPresenceState tests the situations one after another and the first that fits
 * wins, so the order of the tests is their priority. The helpers in the namespace read the time of
 * day, the tier, nearby bases and radiation, and fall back to a fixed answer when a subsystem is
 * missing. Properties are added on the way down, so an early return carries fewer of them.
 */
#include "Player/KRPlayerController.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Map/KRMapArea.h"
#include "Player/KRPlayerPresenceState.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Rendering/KRProximitySubsystem.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "World/KRTimeSubsystem.h"

namespace KRPlayerPresence
{
	constexpr float SecondsPerHour = 3600.f;
	constexpr float SecondsOfRest = 120.f;
	// This is 300 m in Unreal units. It is compared with the world Z of the eyes, not with the
	// height above the ground.
	constexpr double HighAltitude = 30000.0;

	static FString GetDayPart( UWorld* world )
	{
		const AKRTimeOfDaySubsystem* const TimeOfDay = AKRTimeOfDaySubsystem::Get( world );
		if( !TimeOfDay )
		{
			return TEXT( "Zedorir" );
		}
		const float Hour = TimeOfDay->GetDaySeconds() / SecondsPerHour;
		// Night runs across midnight, hence the "or". For example, 32400 seconds are hour 9.0,
		// which is past 8.9 and before 15.55, so it is daytime.
		if( Hour < 6.05f || Hour > 19.2f )
		{
			return TEXT( "Nighttime" );
		}
		return Hour < 8.9f ? TEXT( "Morning time" ) : Hour < 15.55f ? TEXT( "Daytime" ) : TEXT( "Evening time" );
	}

	static int32 GetTier( UWorld* world )
	{
		const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( world );
		const UKRGamePhase* const Phase = Phases ? Phases->GetCurrentGamePhase() : nullptr;
		// This is the last tier that belongs to the current phase, not the tier the player has
		// reached in it.
		return Phase ? Phase->mLastTierOfPhase : 0;
	}

	// Unlike the static helpers around it, this one can be linked from other source files. If
	// either subsystem is missing the answer is no, and the player counts as out in the wild.
	bool IsNearBase( UWorld* world, const FVector& eyes )
	{
		constexpr float BaseRange = 6500.f;
		const AKRProximitySubsystem* const Proximity = AKRProximitySubsystem::GetProximitySubsystem( world );
		const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( world );
		return Proximity && Buildables && Proximity->IsNearBase( eyes, BaseRange, Buildables->GetNumFactoriesNeededForCloseCheck() );
	}

	/** Returns whether the presence is about the radiation. That is left to chance, and needs a player who has lost health in it. */
	static bool TellsOfRadiation( const AKRCharacterPlayer* character )
	{
		constexpr float RadiationChance = 0.04f;
		constexpr float HurtShare = 0.9f;
		// About 4 calls in 100 get past the random test, so the same situation can give different
		// texts from one call to the next.
		if( !character || !character->IsInRadioActiveZone() || FMath::FRand() <= 1.f - RadiationChance )
		{
			return false;
		}
		const UKRHealthComponent* const Health = character->GetHealthComponent();
		// With 100 as the maximum, 89 health counts as hurt and exactly 90 does not.
		return Health && Health->GetCurrentHealth() < HurtShare * Health->GetMaxHealth();
	}
}

bool AKRPlayerController::GetPresenceState( FPlayerPresenceState& out_state ) const
{
	using namespace KRPlayerPresence;

	TArray<TPair<FString, FString>>& Properties = out_state.PresenceProperties;
	// The caller may pass in a state that was used before; its old properties must not mix with
	// the new ones.
	Properties.Reset();
	// Tell returns true in every case, so a branch can fill in the state and leave with a single
	// return.
	const auto Tell = [ &out_state ]( const TCHAR* token, const FString& text )
	{
		out_state.DisplayToken = token;
		out_state.PresenceString = text;
		return true;
	};

	const FString DayPart = GetDayPart( GetWorld() );
	const FString Place = mCurrentMapArea ? UKRMapArea::GetAreaDisplayName( mCurrentMapArea ).ToString() : FString( TEXT( "somewhere" ) );
	Properties.Emplace( TEXT( "Location" ), Place );

	int32 Tier = GetTier( GetWorld() );
	if( const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() ); Tutorial && !Tutorial->GetIsTutorialCompleted() )
	{
		// During the tutorial the tier is 0 whatever the phase says. Until the trading post
		// stands, the method ends here with Location as the only property.
		Tier = 0;
		if( !Tutorial->HasTradingpostBeenBuilt() )
		{
			return Tell( TEXT( "#IntroPlace" ), FString::Printf( TEXT( "Just landed on the alien planet. Estabilising base of operations in %s" ), *Place ) );
		}
	}
	Properties.Emplace( TEXT( "Tier" ), FString::FromInt( Tier ) );

	if( TellsOfRadiation( Cast<AKRCharacterPlayer>( GetPawn() ) ) )
	{
		return Tell( TEXT( "#RadiationPlace" ), FString::Printf( TEXT( "Tier %d: Enjoying a healthy dose of radiation poisoning in %s" ), Tier, *Place ) );
	}

	FVector ViewLocation;
	FRotator ViewRotation;
	GetActorEyesViewPoint( ViewLocation, ViewRotation );
	const bool IsHigh = ViewLocation.Z > HighAltitude;
	const bool IsDriving = IsValid( Cast<AKRDriveablePawn>( GetPawn() ) );
	// The property has no spaces, so "Morning time" becomes "Morningtime". The radiation and rest
	// cases return without it.
	const auto AddDayTime = [ & ] { Properties.Emplace( TEXT( "DayTime" ), DayPart.Replace( TEXT( " " ), TEXT( "" ) ) ); };
	// This covers only drivers who are moving or have just stopped. One who has stood for 60
	// seconds gets the ordinary driving text, and after 120 seconds he is resting.
	if( constexpr float SecondsOfStop = 5.f; IsHigh && IsDriving && mStationaryTime < SecondsOfStop )
	{
		AddDayTime();
		return Tell( TEXT( "#HighAltitudeDriving" ), FString::Printf( TEXT( "Tier %d: %s high alititude stunt driving!" ), Tier, *DayPart ) );
	}

	// The name promises more than the check: it only means that the eyes are near a base.
	const bool IsBuilding = IsNearBase( GetWorld(), ViewLocation );
	if( mStationaryTime > SecondsOfRest )
	{
		return IsBuilding ? Tell( TEXT( "#RestBase" ), FString::Printf( TEXT( "Tier %d: Resting in %s base" ), Tier, *Place ) )
						  : Tell( TEXT( "#RestWild" ), FString::Printf( TEXT( "Tier %d: Taking a rest in %s" ), Tier, *Place ) );
	}

	AddDayTime();
	// This stands before the driving test, so driving around a base at tier 0 still counts as
	// onboarding.
	if( IsBuilding && Tier == 0 )
	{
		return Tell( TEXT( "#TutorialPlace" ), FString::Printf( TEXT( "Tier %d: %s onboarding in %s." ), Tier, *DayPart, *Place ) );
	}
	if( IsDriving )
	{
		// Only a day part with a space gets shorter: "Evening time" becomes "Evening", while
		// "Daytime" and "Nighttime" stay whole.
		const FString ShortDayPart = DayPart.Replace( TEXT( " time" ), TEXT( "" ) );
		return IsBuilding ? Tell( TEXT( "#BasicDrivingBase" ), FString::Printf( TEXT( "Tier %d: %s drive in %s base" ), Tier, *ShortDayPart, *Place ) )
						  : Tell( TEXT( "#BasicDrivingExplore" ), FString::Printf( TEXT( "Tier %d: %s drive in %s" ), Tier, *ShortDayPart, *Place ) );
	}
	if( IsHigh )
	{
		const FString SmallDayPart = DayPart.ToLower();
		return IsBuilding
			? Tell( TEXT( "#HighBaseBuild" ), FString::Printf( TEXT( "Tier %d: High altitude %s base building in %s." ), Tier, *SmallDayPart, *Place ) )
			: Tell( TEXT( "#HighExploration" ), FString::Printf( TEXT( "Tier %d: High altitude %s exploration in %s." ), Tier, *SmallDayPart, *Place ) );
	}
	return IsBuilding ? Tell( TEXT( "#BasicBaseBuild" ), FString::Printf( TEXT( "Tier %d: %s base building in %s." ), Tier, *DayPart, *Place ) )
					  : Tell( TEXT( "#BasicExploration" ), FString::Printf( TEXT( "Tier %d: %s exploration in %s." ), Tier, *DayPart, *Place ) );
}
