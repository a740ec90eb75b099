/*
 * Turns a placed hologram into a building and, for an upgrade, moves the belts and wires of the
 * old building over to the new one. Construct builds the hologram's own building first and then
 * its children. ConstructBuildable runs in a fixed order: spawn, set properties, finish the spawn,
 * set up components, begin play. The old building must still stand with its connections intact
 * while ConfigureComponents runs, because the partners are found through it.
 */
#include "Hologram/KRBuildableHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableWire.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/Pawn.h"
#include "KRLogCategories.h"
#include "KRWireEnds.h"
#include "Progression/KRRecipe.h"

namespace
{
	/** Two ports face each other if the dot product of their forward vectors is at most this. */
	constexpr float FacingPortsDot = -0.9f;

	/** Returns the building's connection that is nearest to the partner and that the test accepts, or null. Of two as near, the later wins. */
	template<class T, class TTest> T* FindConnectionForUpgrade( const AActor& building, const T& partner, TTest accepts )
	{
		T* Best = nullptr;
		float BestDistance = MAX_flt;
		for( T* const Connection : TInlineComponentArray<T*>( &building ) )
		{
			const float Distance = static_cast<float>( FVector::DistSquared( Connection->GetComponentLocation(), partner.GetComponentLocation() ) );
			if( Distance <= BestDistance && accepts( *Connection ) )
			{
				Best = Connection;
				BestDistance = Distance;
			}
		}
		return Best;
	}

	void TakeOverConveyors( AKRBuildable& building, const AActor& upgraded )
	{
		for( const UKRFactoryConnectionComponent* const OldPort : TInlineComponentArray<UKRFactoryConnectionComponent*>( &upgraded ) )
		{
			UKRFactoryConnectionComponent* const Partner = OldPort->GetConnection();
			if( !Partner )
			{
				continue;
			}

			// A port fits if it is free, the partner accepts it and the two point against each
			// other. A dot product of -0.9 is an angle of about 154 degrees, so the ports may be
			// some 26 degrees off from facing exactly.
			const auto Fits = [ Partner ]( const UKRFactoryConnectionComponent& port )
			{
				return !port.IsConnected() && Partner->CanConnectTo( &port )
					&& static_cast<float>( port.GetForwardVector() | Partner->GetForwardVector() ) <= FacingPortsDot;
			};
			if( UKRFactoryConnectionComponent* const NewPort = FindConnectionForUpgrade( building, *Partner, Fits ) )
			{
				// The partner still holds the old port and has to let go of it before it takes the
				// new one. If no port fits, this is not reached, and the partner stays joined to
				// the old building.
				Partner->ClearConnection();
				Partner->SetConnection( NewPort );
			}
			else
			{
				UE_LOG( LogHologram, Error,
					TEXT(
						"AKRBuildableHologram::ConfigureComponents: Could not find matching connection when upgrading actor \"%s\" to \"%s\". The connection which failed to upgrade is: %s" ),
					*upgraded.GetClass()->GetName(), *building.GetClass()->GetName(), *OldPort->GetName() );
			}
		}
	}

	/** Moves one end of a wire from a connection of the upgraded building to the new building. Returns false, with the wire loose, if it cannot. */
	bool MoveWireTo( AKRBuildable& building, AKRBuildableWire& wire, const UKRCircuitConnectionComponent& oldEnd )
	{
		// Read before the wire is disconnected, as the loose wire no longer tells which connection
		// was at its other end.
		UKRCircuitConnectionComponent* const FarEnd = wire.GetOppositeConnection( &oldEnd );
		wire.Disconnect();
		if( !IsValid( FarEnd ) )
		{
			return false;
		}

		// Nearness is measured from the far end, not from the old connection, so of several free
		// connections the one that gives the shortest wire is taken.
		UKRCircuitConnectionComponent* const NewEnd = FindConnectionForUpgrade( building, *FarEnd, [ FarEnd ]( const UKRCircuitConnectionComponent& end )
			{ return end.GetNumFreeConnections() > 0 && KRWireEnds::TakeSameKindOfWire( end, *FarEnd ); } );
		return NewEnd && wire.Connect( FarEnd, NewEnd );
	}

	void TakeOverWires( AKRBuildable& building, const AActor& upgraded )
	{
		for( const UKRCircuitConnectionComponent* const OldEnd : TInlineComponentArray<UKRCircuitConnectionComponent*>( &upgraded ) )
		{
			// Disconnecting a wire takes it out of the connection's list.
			const TArray<TObjectPtr<AKRBuildableWire>, TInlineAllocator<24>> Wires( OldEnd->GetWires() );
			for( AKRBuildableWire* const Wire : Wires )
			{
				if( MoveWireTo( building, *Wire, *OldEnd ) )
				{
					// A dormant wire would not send its new ends to the clients by itself.
					Wire->FlushNetDormancy();
				}
				else
				{
					UE_LOG( LogHologram, Warning, TEXT( "Was unable to reattach wire to new buildable during upgrade." ) );
					Wire->Destroy();
				}
			}
		}
	}
}

// Returns the hologram's own building, which is not put into the list; the list receives what the
// children build.
AActor* AKRBuildableHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AKRBuildable* const Buildable = ConstructBuildable( constructionID );
	ConstructChildren( out_children, constructionID );
	return Buildable;
}

void AKRBuildableHologram::ConstructChildren( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	for( AKRHologram* const Child : mChildren )
	{
		if( IsValid( Child ) && !Child->IsDisabled() )
		{
			// The child may append to the list itself.
			AActor* const Built = Child->Construct( out_children, constructionID );
			out_children.Add( Built );
		}
	}
}

// Needs a build class and the subsystem, and is meant for a hologram that has passed its checks,
// as no placement rule is tested here.
AKRBuildable* AKRBuildableHologram::ConstructBuildable( FNetConstructionID constructionID )
{
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() );
	check( mBuildClass && Subsystem );

	AKRBuildable* const Buildable = Subsystem->BeginSpawnBuildable( mBuildClass.Get(), GetActorTransform() );
	check( Buildable );
	if( IsValid( mBlueprintDesigner ) )
	{
		Buildable->SetInsideBlueprintDesigner( mBlueprintDesigner );
		mBlueprintDesigner->OnBuildableConstructedInsideDesigner( Buildable );
	}
	// The new building takes the old one's place in its blueprint, if it was part of one.
	if( const AKRBuildable* const Replaced = Cast<AKRBuildable>( GetUpgradedActor() ) )
	{
		Buildable->SetBlueprintProxy( Replaced->GetBlueprintProxy() );
	}
	// Finishing the spawn would otherwise begin play before the legs, belts and wires are set. The
	// call to DeferredBeginPlay at the end makes up for it.
	Buildable->bDeferBeginPlay = true;

	PreConfigureActor( Buildable );
	ConfigureActor( Buildable );
	ReceiveConfigureActor( Buildable );
	ConfigureBuildEffect( Buildable );
	Buildable->FinishSpawning( FTransform::Identity, true );

	// Has to follow the end of the spawn: it searches the building for its components, and those
	// added by a blueprint class do not exist sooner.
	ConfigureComponents( Buildable );
	ReceiveConfigureComponents( Buildable );
	Buildable->SetNetConstructionID( constructionID );
	Buildable->DeferredBeginPlay();
	return Buildable;
}

void AKRBuildableHologram::ConstructCopyAt( const FVector& location, TArray<AActor*>& out_children )
{
	// No client has a pending hologram for a copy, so only the server's part of its ID is set.
	FNetConstructionID ID;
	AKRBuildableSubsystem::Get( GetWorld() )->GetNewNetConstructionID( ID );

	// Moves the hologram itself and leaves it there, so a caller that still needs the former
	// location must keep it.
	SetActorLocation( location );
	AActor* const Copy = ConstructInstance( out_children, ID );
	out_children.Add( Copy );
}

// Lists the steps away from the hologram with their sign: -3 gives -1, -2, -3. Zero gives an empty
// list, and step 0, the hologram's own place, is not included.
TArray<int32> AKRBuildableHologram::GetZoopSteps( int32 count )
{
	TArray<int32> Steps;
	for( int32 Number = 1; Number <= FMath::Abs( count ); ++Number )
	{
		Steps.Add( Number * FMath::Sign( count ) );
	}
	return Steps;
}

void AKRBuildableHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	check( inBuildable );
	inBuildable->SetBuiltWithRecipe( mRecipe );
}

void AKRBuildableHologram::ConfigureBuildEffect( AKRBuildable* inBuildable )
{
	if( !mSkipBuildEffect )
	{
		inBuildable->PlayBuildEffects( mConstructionInstigator );
	}
}

void AKRBuildableHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	check( inBuildable );
	// The feet are copied from the hologram as they were traced, provided that both the hologram
	// and the building have legs.
	if( UKRFactoryLegsComponent* const Legs = mLegs ? inBuildable->FindComponentByClass<UKRFactoryLegsComponent>() : nullptr )
	{
		Legs->SetFeetOffsets( mLegs->GetFeetOffsets() );
	}
	if( const AActor* const Upgraded = GetUpgradedActor() )
	{
		TakeOverConveyors( *inBuildable, *Upgraded );
		TakeOverWires( *inBuildable, *Upgraded );
	}
}
