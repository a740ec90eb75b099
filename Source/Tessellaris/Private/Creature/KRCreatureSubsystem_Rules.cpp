/*
 * Holds the rules that change which kinds of creatures may exist: class overrides, the arachnid
 * switch, protected kinds and stress. A change of the first two takes effect for later spawns
 * through GetOverriddenCreatureClass and the arachnid flag. For creatures already in the world,
 * ReplaceExistingCreatures selects those that no longer fit and applies the chosen action to each.
 */
#include "Character/KRHealthComponent.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSpawner.h"
#include "Creature/KRCreatureSubsystem.h"
#include "KRLogCategories.h"

// ---------------------------------------------------------------------------------------------------------------------
// Kinds that replace others

TSubclassOf<AKRCreature> AKRCreatureSubsystem::GetOverriddenCreatureClass( TSubclassOf<AKRCreature> creatureClass ) const
{
	// Matches the exact class, not its children, and takes a single step: if Wolf becomes Bear and
	// Bear becomes Fox, a Wolf still becomes a Bear.
	const FCreatureClassOverride* const Override = mCreatureClassOverrides.FindByPredicate(
		[ creatureClass ]( const FCreatureClassOverride& entry ) { return entry.CreatureClassToReplace == creatureClass; } );
	return Override ? Override->CreatureClassOverride : creatureClass;
}

void AKRCreatureSubsystem::AddCreatureClassOverride( const FCreatureClassOverride& classOverride, ECreatureReplaceAction replaceAction )
{
	AddCreatureClassOverride( classOverride.CreatureClassToReplace, classOverride.CreatureClassOverride, replaceAction );
}

void AKRCreatureSubsystem::AddCreatureClassOverride(
	TSubclassOf<AKRCreature> classToReplace, TSubclassOf<AKRCreature> overrideClass, ECreatureReplaceAction replaceAction )
{
	const bool IsInForce = mCreatureClassOverrides.ContainsByPredicate( [ & ]( const FCreatureClassOverride& entry )
		{ return entry.CreatureClassToReplace == classToReplace && entry.CreatureClassOverride == overrideClass; } );
	// An override that is already in force changes nothing and leaves existing creatures alone.
	if( !classToReplace || IsInForce )
	{
		return;
	}
	// Removing the old entry first keeps at most one override per replaced class. Replacing a
	// class by itself therefore just lifts its override, as nothing is added afterwards.
	RemoveCreatureClassOverride( classToReplace );
	if( overrideClass != classToReplace )
	{
		mCreatureClassOverrides.Add( { classToReplace, overrideClass } );
	}

	ReplaceExistingCreatures( replaceAction,
		[ & ]( const AKRCreature& creature )
		{
			// Creatures of the replaced class go, unless the class now stands for itself. The
			// other case catches earlier replacements: if Wolf became Bear and now becomes Fox, a
			// Bear from a Wolf spawner has to go as well.
			if( creature.IsA( classToReplace ) )
			{
				return overrideClass != classToReplace;
			}
			// This one was spawned in the place of the class.
			return IsValid( creature.GetSpawner() ) && creature.GetSpawner()->GetCreatureToSpawn() == classToReplace;
		} );
}

void AKRCreatureSubsystem::RemoveCreatureClassOverride( TSubclassOf<AKRCreature> creatureClass )
{
	mCreatureClassOverrides.RemoveAll(
		[ creatureClass ]( const FCreatureClassOverride& entry ) { return creatureClass && entry.CreatureClassToReplace == creatureClass; } );
}

void AKRCreatureSubsystem::SetArachnidCreaturesDisabled( bool disabled, ECreatureReplaceAction replaceAction )
{
	if( mArachnidCreaturesDisabled == disabled )
	{
		return;
	}
	// The flag changes before any creature is touched, so whatever spawns as a result already
	// follows the new rule.
	mArachnidCreaturesDisabled = disabled;
	ReplaceExistingCreatures( replaceAction,
		[ disabled ]( const AKRCreature& creature )
		{
			if( disabled )
			{
				return creature.GetIsArachnid();
			}
			// When arachnids return, the creatures to replace are those that took their place.
			// They are recognised by the spawner's own class, since GetCreatureToSpawn would apply
			// the arachnid override.
			const TSubclassOf<AKRCreature> SpawnerClass = IsValid( creature.GetSpawner() ) ? creature.GetSpawner()->GetCreatureClass() : nullptr;
			return SpawnerClass && SpawnerClass.GetDefaultObject()->GetIsArachnid();
		} );
}

void AKRCreatureSubsystem::ReplaceExistingCreatures( ECreatureReplaceAction replaceAction, TFunctionRef<bool( const AKRCreature& )> predicate )
{
	if( replaceAction == ECreatureReplaceAction::NOTHING )
	{
		return;
	}
	// The action removes creatures from the list.
	TArray<AKRCreature*> Creatures;
	// Selection is finished before the first action, so the predicate sees the world as it was and
	// the loop does not run over a changing list.
	for( AKRCreature* const Creature : mAllCreatures )
	{
		if( IsValid( Creature ) && predicate( *Creature ) )
		{
			Creatures.Add( Creature );
		}
	}
	for( AKRCreature* const Creature : Creatures )
	{
		HandleExistingCreatureReplacement( Creature, replaceAction );
	}
}

void AKRCreatureSubsystem::HandleExistingCreatureReplacement( AKRCreature* creature, ECreatureReplaceAction replaceAction )
{
	// An action on an earlier creature may have made this one invalid since it was selected.
	if( !IsValid( creature ) )
	{
		return;
	}
	switch( replaceAction )
	{
	case ECreatureReplaceAction::NOTHING: break;
	case ECreatureReplaceAction::KILL:
		// KILL goes through the health component and skips creatures that are not alive, whereas
		// DESTROY removes the actor without calling Kill.
		if( creature->IsAliveAndWell() && IsValid( creature->GetHealthComponent() ) )
		{
			creature->GetHealthComponent()->Kill();
		}
		break;
	case ECreatureReplaceAction::DESTROY: creature->Destroy(); break;
	default: UE_LOG( LogCreature, Error, TEXT( "AKRCreatureSubsystem::HandleExistingCreatureReplacement - Unhandled replace action. " ) ); break;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Other rules

bool AKRCreatureSubsystem::IsProtectedCreature( TSubclassOf<AKRCreature> creatureClass ) const { return mProtectedCreatures.Contains( creatureClass ); }

void AKRCreatureSubsystem::SetCreatureStressEnabled( bool enabled )
{
	if( !HasAuthority() )
	{
		return;
	}
	// Switching stress off also clears the level that each controlled creature has built up.
	// Switching it on leaves the levels as they are.
	if( !enabled )
	{
		for( const AKRCreature* const Creature : mAllCreatures )
		{
			if( IsValid( Creature ) && IsValid( Creature->GetCreatureController() ) )
			{
				Creature->GetCreatureController()->SetStressLevel( 0.f, false );
			}
		}
	}
	mCreatureStressEnabled = enabled;
}
