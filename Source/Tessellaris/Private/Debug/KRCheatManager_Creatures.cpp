/*
 * Carries out the creature cheats, nearly all of them in the server's half of a remote call.
 * Spawning follows the caller's view to a point, spreads places around it, moves them onto the
 * navigation mesh where it can and spawns a creature at each. Both killing cheats share
 * KillCreatures and differ only in the filter they pass. The remaining cheats forward a setting or
 * request to the creature subsystem and do nothing in a world without one.
 */
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Debug/KRCheatHelpers.h"
#include "Debug/KRCheatManager.h"
#include "Engine/HitResult.h"
#include "Engine/World.h"
#include "KRFiniteNumbers.h"
#include "NavigationData.h"
#include "NavigationSystem.h"

namespace
{
	/** Kills the living creatures that pass the filter. */
	void KillCreatures( UWorld* world, TFunctionRef<bool( const AKRCreature& )> filter )
	{
		if( const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( world ) )
		{
			const TArray<TObjectPtr<AKRCreature>> Creatures = Subsystem->GetAllCreatures(); // A death may change the subsystem's list.
			for( const AKRCreature* const Creature : Creatures )
			{
				// An earlier death in this loop may have destroyed or killed a creature that is
				// still in the copy, so each one is tested again when its turn comes.
				if( IsValid( Creature ) && Creature->IsAliveAndWell() && filter( *Creature ) )
				{
					Creature->GetHealthComponent()->Kill();
				}
			}
		}
	}
}

void UKRCheatManager::Server_Creature_SpawnNew_Implementation( TSubclassOf<AKRCreature> creatureClass, int32 numToSpawn )
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	FHitResult Hit;
	// The order matters: the trace dereferences the character, so it must come after the test for
	// null. Without a hit there is no center and nothing spawns.
	if( numToSpawn < 1 || !KRCheats::IsConcrete( creatureClass ) || !Character
		|| !KRCheats::TraceView( *Character, KRCheats::ViewDistance, ECC_Visibility, Hit ) )
	{
		return;
	}

	UWorld* const World = GetWorld();
	const AKRCreature& DefaultCreature = *creatureClass.GetDefaultObject();
	const UCapsuleComponent& Capsule = *DefaultCreature.GetCapsuleComponent();
	const FVector Scale = Capsule.GetComponentScale();
	// The smaller horizontal scale sets the spacing. A radius of 50 with a scale of 2 by 1.5 gives
	// 75.
	const double Spacing = Capsule.GetUnscaledCapsuleRadius() * FMath::Min( Scale.X, Scale.Y );

	const UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( World );
	FNavAgentProperties Agent;
	const bool HasAgent = Navigation && DefaultCreature.GetAdjustedNavAgentProps( Agent, World );
	// Leaves the place as it was drawn if there is no navigation system, no data for this kind of
	// agent, or no mesh within the default extent. The spawn still goes on then.
	const auto ProjectToNavigation = [ & ]( FVector& place )
	{
		const ANavigationData* const Data = HasAgent ? Navigation->GetNavDataForProps( Agent, place ) : nullptr;
		FNavLocation Projected;
		if( Data && Navigation->ProjectPointToNavigation( place, Projected, Data->GetDefaultQueryExtent(), Data ) )
		{
			place = Projected.Location;
		}
	};

	// The cap applies before the places are drawn, so a request for 5000 gives 1000 and also
	// spreads them only as widely as 1000 need.
	for( const FVector& Place : KRCheats::ChooseSpawnPlaces( Hit.Location, KRCheats::LimitNum( numToSpawn ), Spacing, ProjectToNavigation ) )
	{
		FActorSpawnParameters Parameters;
		// Places may still overlap each other or the scenery. The engine then shifts the creature
		// if it finds room and otherwise spawns it where it is, so crowding does not reduce the
		// number.
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn;
		World->SpawnActor<AKRCreature>( creatureClass, FTransform( Place ), Parameters );
	}
}

void UKRCheatManager::Server_Creature_KillAllCreatures_Implementation()
{
	KillCreatures( GetWorld(), []( const AKRCreature& ) { return true; } );
}

void UKRCheatManager::Server_Creature_KillAllCreaturesInRadius_Implementation( float radius )
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	// The radius comes with the remote call and may be anything. NaN, infinity, zero and negative
	// values end here.
	if( Character && AreNumbersFinite( radius ) && radius > 0.f )
	{
		// Squares are compared to save a root: a radius of 500 allows up to 250000, so a creature
		// at exactly 500 dies too. The square is taken in double, because a large float such as
		// 1e20 would overflow in float.
		KillCreatures(
			GetWorld(), [ & ]( const AKRCreature& creature ) { return creature.GetSquaredDistanceTo( Character ) <= FMath::Square( double( radius ) ); } );
	}
}

void UKRCheatManager::Server_Creature_CanAttackEachother_Implementation( bool canAttack )
{
	if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
	{
		Subsystem->SetCreaturesCanAttackEachother( canAttack );
	}
}

void UKRCheatManager::Creature_SetStressEnabled( bool enable )
{
	if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
	{
		Subsystem->SetCreatureStressEnabled( enable );
	}
}

void UKRCheatManager::Server_Creature_ForceSpawnCreatures_Implementation()
{
	if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
	{
		Subsystem->ForceTriggerSpawnersInRange();
	}
}

void UKRCheatManager::Server_Creature_AddCreatureOverride_Implementation(
	TSubclassOf<AKRCreature> creatureClassToReplace, TSubclassOf<AKRCreature> creatureClassOverride )
{
	AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	// The class to replace is only matched, so it may be abstract. The override must be concrete,
	// because creatures are to be made from it.
	if( Subsystem && creatureClassToReplace && KRCheats::IsConcrete( creatureClassOverride ) )
	{
		Subsystem->AddCreatureClassOverride( creatureClassToReplace, creatureClassOverride, ECreatureReplaceAction::DESTROY );
	}
}

void UKRCheatManager::Server_Creature_SetArachnidCreaturesDisabled_Implementation( bool disabled )
{
	if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
	{
		Subsystem->SetArachnidCreaturesDisabled( disabled, ECreatureReplaceAction::DESTROY );
	}
}
