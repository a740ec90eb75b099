/*
 * Decides where players appear and which body they get. RestartPlayer first tries to give a
 * returning player his old body; otherwise the engine asks ChoosePlayerStart_Implementation for a
 * start and SpawnDefaultPawnAtTransform_Implementation for a new body, which is then stored in the
 * player state for the next return. Starts are grouped by tag, one tag is chosen, and a free start
 * is preferred within it. Both ways end in FinishRestartPlayer, which may swap the body for the
 * vehicle that it drives.
 */
#include "KRGameMode.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/CapsuleComponent.h"
#include "Engine/PlayerStartPIE.h"
#include "GameFramework/Controller.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "KRActorIndex.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerStartTradingPost.h"
#include "Player/KRPlayerState.h"
#include "WheeledVehicles/KRDriveablePawn.h"

static TAutoConsoleVariable<FString> CVarPlayerStartOverride( TEXT( "KRGameMode.PlayerStartOverride" ), FString(),
	TEXT(
		"Name of the player start to use when spawning the player. This completely trumps the spawn location selection, but still respects PIE camera spawn. Useful for testing spawn location specific bugs." ),
	ECVF_Cheat );

// Returns a start that overrides the whole selection, either one for play in the editor or the one
// named by the console variable. Otherwise returns null, and the map holds the usable starts by
// tag. Starts on dismantled buildings are skipped even if they are named.
APlayerStart* AKRGameMode::CachePlayerStarts( TMap<FName, TArray<APlayerStart*>>& out_startsByTag ) const
{
	const FString OverrideName = CVarPlayerStartOverride.GetValueOnGameThread();
	for( APlayerStart* const Start : UKRActorIndex::Find<APlayerStart>( GetWorld() ) )
	{
		if( const AKRBuildable* const Building = Cast<AKRBuildable>( Start->GetAttachParentActor() ); Building && Building->GetIsDismantled() )
		{
			continue; // The building dissolves, so whoever appeared on it would fall.
		}
		if( Start->IsA<APlayerStartPIE>() )
		{
			out_startsByTag.Empty();
			return Start;
		}
		if( !OverrideName.IsEmpty() && Start->GetName() == OverrideName )
		{
			return Start;
		}
		UE_CLOG( Start->PlayerStartTag.IsNone(), LogGame, Warning, TEXT( "Player start '%s' has no tag." ), *Start->GetName() );
		out_startsByTag.FindOrAdd( Start->PlayerStartTag ).Add( Start );
	}
	return nullptr;
}

// Unoccupied starts have room for the pawn as they stand, while occupied ones have room only
// nearby. A start with neither is in neither list. The spot found nearby is not kept, because
// FindRoomyPlace searches again when the body is spawned.
void AKRGameMode::PartitionPlayerStartsByOccupancy( const TArray<APlayerStart*>& starts, TSubclassOf<APawn> pawnClassToFit,
	TArray<APlayerStart*>& out_unoccupiedStarts, TArray<APlayerStart*>& out_occupiedStarts ) const
{
	if( !pawnClassToFit )
	{
		UE_LOG( LogGame, Error, TEXT( "%s has no DefaultPawnClass, so players get no character" ), *GetClass()->GetName() );
		out_unoccupiedStarts.Append( starts );
		return;
	}
	const APawn* const PawnToFit = pawnClassToFit.GetDefaultObject();
	for( APlayerStart* const Start : starts )
	{
		FVector Location = Start->GetActorLocation();
		if( !GetWorld()->EncroachingBlockingGeometry( PawnToFit, Location, Start->GetActorRotation() ) )
		{
			out_unoccupiedStarts.Add( Start );
		}
		else if( GetWorld()->FindTeleportSpot( PawnToFit, Location, Start->GetActorRotation() ) )
		{
			out_occupiedStarts.Add( Start );
		}
	}
}

// The debug tag wins if the map has it, then the trading post, then the tag of the session, then a
// random one. The session's tag is returned even if no start has it; the caller then finds no
// candidates and logs a warning.
FName AKRGameMode::ChooseStartTag( const TMap<FName, TArray<APlayerStart*>>& startsByTag ) const
{
	if( !mDebugStartingPointTagName.IsNone() && startsByTag.Contains( mDebugStartingPointTagName ) )
	{
		return mDebugStartingPointTagName;
	}
	if( startsByTag.Contains( AKRPlayerStartTradingPost::STATIC_PLAYER_START_TAG ) )
	{
		return AKRPlayerStartTradingPost::STATIC_PLAYER_START_TAG;
	}
	// An empty map must return here, because the random choice below needs at least one tag.
	if( !mStartingPointTagName.IsNone() || startsByTag.IsEmpty() )
	{
		return mStartingPointTagName;
	}
	TArray<FName> Tags;
	startsByTag.GetKeys( Tags );
	return Tags[ FMath::RandHelper( Tags.Num() ) ];
}

AActor* AKRGameMode::ChoosePlayerStart_Implementation( AController* Player )
{
	TMap<FName, TArray<APlayerStart*>> StartsByTag;
	APlayerStart* Chosen = CachePlayerStarts( StartsByTag );
	if( !Chosen )
	{
		TArray<APlayerStart*> Unoccupied, Occupied;
		PartitionPlayerStartsByOccupancy(
			StartsByTag.FindRef( ChooseStartTag( StartsByTag ) ), GetDefaultPawnClassForController( Player ), Unoccupied, Occupied );
		const TArray<APlayerStart*>& Candidates = Unoccupied.IsEmpty() ? Occupied : Unoccupied;
		Chosen = Candidates.IsEmpty() ? nullptr : Candidates[ FMath::RandHelper( Candidates.Num() ) ];
	}

	if( !IsValid( Chosen ) )
	{
		UE_CLOG( !mStartingPointTagName.IsNone() && !StartsByTag.Contains( mStartingPointTagName ), LogGame, Warning,
			TEXT( "No player start of this map has the tag '%s' that the session asks for" ), *mStartingPointTagName.ToString() );
		UE_LOG( LogGame, Warning,
			TEXT(
				"No Player Start was found OR player starts are in invalid locations(eg. player could be overlapping something if placed there).This can also be caused by bad positioning of player starts within The Hub." ) );
	}
	else if( Chosen->IsA<AKRPlayerStartTradingPost>() && mStartingPointTagName.IsNone() )
	{
		// The tag is set by this, so the adoption is not repeated for later players.
		AdoptStartingAreaNear( *Chosen );
	}
	return Chosen;
}

// Takes the tag of the nearest ordinary start as the session's starting area. Squared distances
// suffice for comparing: 300 and 500 units become 90,000 and 250,000. If there is no ordinary
// start, the tag stays empty.
void AKRGameMode::AdoptStartingAreaNear( const APlayerStart& tradingPostStart )
{
	double NearestDistanceSquared = TNumericLimits<double>::Max();
	for( const APlayerStart* const Start : UKRActorIndex::Find<APlayerStart>( GetWorld() ) )
	{
		const bool IsOrdinary = !Start->PlayerStartTag.IsNone() && !Start->IsA<APlayerStartPIE>() && !Start->IsA<AKRPlayerStartTradingPost>();
		const double DistanceSquared = FVector::DistSquared( Start->GetActorLocation(), tradingPostStart.GetActorLocation() );
		if( IsOrdinary && DistanceSquared < NearestDistanceSquared )
		{
			NearestDistanceSquared = DistanceSquared;
			mStartingPointTagName = Start->PlayerStartTag;
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies

void AKRGameMode::RestartPlayer( AController* newPlayer )
{
	if( !IsValid( newPlayer ) )
	{
		return;
	}
	check( newPlayer->PlayerState );
	if( const AKRPlayerState* const State = newPlayer->GetPlayerState<AKRPlayerState>(); IsValid( State ) )
	{
		if( APawn* const Body = State->GetOwnedPawn(); IsValidPawnToReclaim( Body ) )
		{
			// The pawn must be set first: the engine spawns a new body only for a controller that
			// has none, and otherwise goes on with this one.
			newPlayer->SetPawn( Body );
			RestartPlayerAtTransform( newPlayer, Body->GetActorTransform() );
			// The cast cannot fail, because IsValidPawnToReclaim accepts nothing but this class.
			CastChecked<AKRCharacterPlayer>( Body )->NotifyGameStatePlayerAdded();
			return;
		}
		// The start that was chosen at login may be taken or gone by now.
		newPlayer->StartSpot = nullptr;
	}
	Super::RestartPlayer( newPlayer );
}

void AKRGameMode::FinishRestartPlayer( AController* NewPlayer, const FRotator& StartRotation )
{
	// A player who left while driving comes back in the driver's seat.
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( NewPlayer->GetPawn() );
	if( Character && IsValid( Character->GetDrivenVehicle() ) )
	{
		// The engine possesses the controller's current pawn, so the vehicle has to take its place
		// before the call below.
		NewPlayer->SetPawn( Character->GetDrivenVehicle() );
	}
	Super::FinishRestartPlayer( NewPlayer, StartRotation );
}

/**
 * Returns a place for a new body at a start, or near it if it is taken, with room to walk between the body and the other players. If there is no such place,
 * returns the nearest one where the body fits.
 *
 * The engine puts each body close beside the last one. Of many players who join together, the first would be walled in by the others.
 */
static FVector FindRoomyPlace( UWorld& world, const APawn& pawnToFit, const FTransform& start )
{
	constexpr double Spacing = 200.0;
	constexpr double MaxDrop = 150.0;
	constexpr int32 NumRings = 6;
	FVector Centre = start.GetLocation();
	// A start where the body fits is used at once, without regard to the distance from other
	// players.
	if( !world.EncroachingBlockingGeometry( &pawnToFit, Centre, start.Rotator() ) )
	{
		return Centre;
	}
	world.FindTeleportSpot( &pawnToFit, Centre, start.Rotator() ); // Somebody may have built over the start.

	TArray<FVector> Others;
	for( FConstPlayerControllerIterator It = world.GetPlayerControllerIterator(); It; ++It )
	{
		if( const APawn* const Pawn = It->IsValid() ? ( *It )->GetPawn() : nullptr )
		{
			Others.Add( Pawn->GetActorLocation() );
		}
	}
	const auto IsAnythingBetween = [ &world ]( const FVector& from, const FVector& to )
	{
		FHitResult Hit;
		return world.LineTraceSingleByObjectType( Hit, from, to, FCollisionObjectQueryParams( ECC_WorldStatic ) );
	};
	const auto IsRoomy = [ & ]( const FVector& place )
	{
		// A place needs distance from the other players, room for the body, no static geometry
		// between it and the centre, and ground within MaxDrop below. So nobody ends up behind a
		// wall or above a drop. The tolerance of 1 is for rounding, since neighbours in the first
		// ring are exactly 200 units apart.
		return !Others.ContainsByPredicate( [ &place ]( const FVector& other ) { return FVector::Dist( place, other ) < Spacing - 1.0; } )
			&& !world.EncroachingBlockingGeometry( &pawnToFit, place, start.Rotator() ) && !IsAnythingBetween( Centre, place )
			&& IsAnythingBetween( place, place - FVector( 0.0, 0.0, MaxDrop ) );
	};
	// Ring 0 is the centre itself. Ring 1 has 6 places at 200 units, ring 2 has 12 at 400, and so
	// on to 36 at 1200, which makes 127 places, tried from the inside out.
	for( int32 Ring = 0; Ring <= NumRings; ++Ring )
	{
		const int32 NumPlaces = FMath::Max( 6 * Ring, 1 ); // So many fit into a ring at this distance from each other.
		for( int32 Index = 0; Index < NumPlaces; ++Index )
		{
			const FVector Place = Centre + FRotator( 0.0, 360.0 * Index / NumPlaces, 0.0 ).Vector() * Spacing * Ring;
			if( IsRoomy( Place ) )
			{
				return Place;
			}
		}
	}
	return Centre;
}

APawn* AKRGameMode::SpawnDefaultPawnAtTransform_Implementation( AController* NewPlayer, const FTransform& SpawnTransform )
{
	const UClass* const BodyClass = GetDefaultPawnClassForController( NewPlayer );
	FTransform Place = SpawnTransform;
	if( BodyClass )
	{
		Place.SetLocation( FindRoomyPlace( *GetWorld(), *GetDefault<APawn>( BodyClass ), SpawnTransform ) );
	}
	APawn* const Body = Super::SpawnDefaultPawnAtTransform_Implementation( NewPlayer, Place );
	if( AKRPlayerState* const State = NewPlayer->GetPlayerState<AKRPlayerState>() )
	{
		// RestartPlayer looks here for a body to reclaim, so the new one must be recorded.
		State->SetOwnedPawn( Body );
	}
	return Body;
}

bool AKRGameMode::GetDefaultPlayerCapsuleSize( const UWorld* world, float& out_radius, float& out_halfHeight )
{
	if( !IsValid( world ) )
	{
		return false;
	}
	// Clients have no game mode, so they use the default object that the game state knows.
	const AGameModeBase* GameMode = world->GetAuthGameMode();
	if( !GameMode && world->GetGameState() )
	{
		GameMode = world->GetGameState()->GetDefaultGameMode();
	}
	if( !IsValid( GameMode ) || !IsValid( GameMode->DefaultPawnClass.Get() ) )
	{
		return false;
	}
	// The default pawn must be a character, or the checked cast stops the game.
	const UCapsuleComponent* const Capsule = CastChecked<ACharacter>( GameMode->DefaultPawnClass.GetDefaultObject() )->GetCapsuleComponent();
	if( !IsValid( Capsule ) )
	{
		return false;
	}
	const FVector Scale = Capsule->GetComponentScale();
	// A radius of 40 and a half height of 90 with a scale of (1, 1.2, 1.5) give 40 and 135: the
	// smaller horizontal scale counts for the radius.
	out_radius = Capsule->GetUnscaledCapsuleRadius() * float( FMath::Min( Scale.X, Scale.Y ) );
	out_halfHeight = Capsule->GetUnscaledCapsuleHalfHeight() * float( Scale.Z );
	return true;
}
