/*
 * Joins two circuit connections by a wire and keeps the wire's ends, both connections' wire lists
 * and the circuit subsystem in step. Connect and Disconnect change this state only with authority,
 * and clients learn of it through the replicated ends. OnRep_Connections turns the ends into
 * locations, length, strands and meshes. It also runs by direct call from BeginPlay and Connect,
 * because replication does not trigger it on the server.
 */
#include "Buildables/KRBuildableWire.h"

#include "Components/StaticMeshComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRWireHologram.h"
#include "KRLogCategories.h"
#include "Factory/KRBuildEffectSettings.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Power/KRCircuitSubsystem.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWire )

/** From this save version on, a wire's data may end with the locations of its two ends. */
static constexpr int32 FirstSaveVersionWithWireLocations = 33;
// Up to and including this version, the strands are rebuilt from the ends during loading.
static constexpr int32 LastSaveVersionWithoutWireInstances = 39;

AKRBuildableWire::AKRBuildableWire( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRWireHologram::StaticClass();
	// The actor starts dormant, so a change to the ends reaches clients only after a flush. That
	// is why Connect and Disconnect finish with FlushNetDormancy.
	NetDormancy = DORM_DormantAll;
}

void AKRBuildableWire::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableWire, mConnections );
	DOREPLIFETIME( AKRBuildableWire, mConnectionLocations );
	DISABLE_REPLICATED_PROPERTY( AKRBuildable, mCustomizationData );
}

void AKRBuildableWire::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	if( ar.IsSaveGame() )
	{
		SerializeConnections( ar );
	}
}

// Saving and loading share the first loop, so the order of the two ends is part of the save
// format. Saving stops after them and does not write the locations.
void AKRBuildableWire::SerializeConnections( FArchive& ar )
{
	for( TWeakObjectPtr<UKRCircuitConnectionComponent>& Connection : mConnections )
	{
		// The weak pointer passes through a plain one: an end that is gone is written as null, and
		// a loaded object of another class becomes null through the cast.
		UObject* End = Connection.Get();
		ar << End;
		if( ar.IsLoading() )
		{
			Connection = Cast<UKRCircuitConnectionComponent>( End );
		}
	}
	if( !ar.IsLoading() )
	{
		return;
	}

	const int32 SaveVersion = ar.CustomVer( FSaveCustomVersion::GUID );
	// The version alone does not prove that the locations are there, so the remaining bytes are
	// checked too. At version 40 with position 120 of 120, nothing is read.
	if( SaveVersion >= FirstSaveVersionWithWireLocations && ar.Tell() < ar.TotalSize() )
	{
		// Some files carry the two locations. They are computed from the ends when the wire begins play.
		FVector Unused;
		ar << Unused << Unused;
	}
	if( SaveVersion <= LastSaveVersionWithoutWireInstances && mConnections[ 0 ].IsValid() && mConnections[ 1 ].IsValid() )
	{
		RecreateWireInstances();
	}
}

void AKRBuildableWire::BeginPlay()
{
	Super::BeginPlay();
	OnRep_Connections();
}

TSoftClassPtr<UKRMaterialEffect_Build> AKRBuildableWire::GetBuildEffectTemplate_Implementation() const
{
	return GetDefault<UKRBuildEffectSettings>()->mWireBuildEffect;
}

void AKRBuildableWire::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	Super::DisplayDebug( canvas, debugDisplay, YL, YPos );
	if( debugDisplay.IsDisplayOn( TEXT( "Power" ) ) )
	{
		const auto GetEndName = [ this ]( int32 index ) { return GetConnection( index ) ? GetConnection( index )->GetDebugName() : FString( TEXT( "None" ) ); };
		canvas->DisplayDebugManager.DrawString(
			FString::Printf( TEXT( "%s: %s - %s, %.0f cm" ), *GetName(), *GetEndName( 0 ), *GetEndName( 1 ), mCachedLength ) );
		YPos += YL;
	}
}

void AKRBuildableWire::Destroyed()
{
	// Leaves the circuit before the base class cleans up, or both connections would go on listing
	// a destroyed wire.
	if( IsConnected() )
	{
		Disconnect();
	}
	Super::Destroyed();
}

void AKRBuildableWire::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	// Missing meshes are made first, so that they exist when the base class shows the outline.
	UpdateWireMeshes();
	Super::StartIsLookedAtForDismantle_Implementation( byCharacter );
}

// Returns true on a client without changing anything, since the server does the work. A refused
// call returns false and leaves the wire as it was. The same pair in the same order succeeds at
// once, so it is not registered twice.
bool AKRBuildableWire::Connect( UKRCircuitConnectionComponent* first, UKRCircuitConnectionComponent* second )
{
	if( !HasAuthority() )
	{
		return true;
	}
	if( !IsValid( first ) || !IsValid( second ) )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "%s::Connect, One of the connections is invalid." ), *GetName() );
		return false;
	}
	AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() );
	if( !Subsystem )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "%s::Connect, No subsystem found." ), *GetName() );
		return false;
	}
	if( mConnections[ 0 ] == first && mConnections[ 1 ] == second )
	{
		return true;
	}

	mConnections[ 0 ] = first;
	mConnections[ 1 ] = second;
	first->AddConnection( this );
	second->AddConnection( this );
	Subsystem->ConnectComponents( first, second );
	OnRep_Connections();
	FlushNetDormancy();
	return true;
}

void AKRBuildableWire::Disconnect()
{
	if( !HasAuthority() )
	{
		return;
	}
	// The ends are read once here, because the members are reset below while both pointers are
	// still needed for the subsystem.
	UKRCircuitConnectionComponent* const First = mConnections[ 0 ].Get();
	UKRCircuitConnectionComponent* const Second = mConnections[ 1 ].Get();
	// The wire comes off both ends before the circuit is touched, so neither lists it when the
	// subsystem is called.
	for( UKRCircuitConnectionComponent* End : { First, Second } )
	{
		if( End )
		{
			End->RemoveConnection( this );
		}
	}
	// Poles that reach no machine have no circuit to leave.
	if( First && Second && ( First->IsConnected() || Second->IsConnected() ) )
	{
		if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
		{
			Subsystem->DisconnectComponents( First, Second );
		}
		else
		{
			UE_LOG( LogCircuit, Verbose, TEXT( "%s::Disconnect, No subsystem found." ), *GetName() );
		}
	}
	mConnections[ 0 ].Reset();
	mConnections[ 1 ].Reset();
	FlushNetDormancy();
}

// Needs a non-null connection that is one of this wire's ends: for a foreign one the first end is
// returned. Gives null unless both ends still exist.
UKRCircuitConnectionComponent* AKRBuildableWire::GetOppositeConnection( const UKRCircuitConnectionComponent* connection ) const
{
	check( connection );
	UKRCircuitConnectionComponent* const First = mConnections[ 0 ].Get();
	UKRCircuitConnectionComponent* const Second = mConnections[ 1 ].Get();
	if( !First || !Second )
	{
		return nullptr;
	}
	return First == connection ? Second : First;
}

UKRCircuitConnectionComponent* AKRBuildableWire::GetConnection( int32 index ) const { return index == 0 || index == 1 ? mConnections[ index ].Get() : nullptr; }

FVector AKRBuildableWire::GetConnectionLocation( int32 index ) const { return index == 0 || index == 1 ? mConnectionLocations[ index ] : GetActorLocation(); }

void AKRBuildableWire::OnRep_Connections()
{
	for( int32 Index = 0; Index < 2; ++Index )
	{
		// A present end sets its location. A missing end keeps the location already known, and one
		// still at zero falls back to the actor, so two such ends give a length of 0.
		if( const UKRCircuitConnectionComponent* const End = mConnections[ Index ].Get() )
		{
			mConnectionLocations[ Index ] = End->GetComponentLocation();
		}
		else if( mConnectionLocations[ Index ].IsZero() )
		{
			mConnectionLocations[ Index ] = GetActorLocation();
		}
	}
	mCachedLength = static_cast<float>( FVector::Dist( mConnectionLocations[ 0 ], mConnectionLocations[ 1 ] ) );
	// Strands come before meshes, because UpdateWireMeshes only serves strands that are already in
	// the list.
	RecreateWireInstances();
	UpdateWireMeshes();
}
