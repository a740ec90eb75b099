/*
 * Keeps the members of one pipe network, their shared id and their shared fluid. Changes to the
 * members write the id to their connections and set flags, and the rebuilding itself is put off. A
 * new fluid is likewise only stored as pending by TrySetFluidDescriptor, and PrepareSimulation
 * makes it current and hands it to the members. Calls that take members away empty the update
 * lists at once, so nothing in them outlives its member.
 */
#include "Pipes/KRPipeNetwork.h"

#include "Engine/World.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Misc/ScopeLock.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeNetwork )

static void SetNetworkIDOfConnections( IKRFluidIntegrantInterface& integrant, int32 networkID )
{
	for( UKRPipeConnectionComponent* const Connection : integrant.GetPipeConnections() )
	{
		Connection->SetPipeNetworkID( networkID );
	}
}

static void SetFluidOfConnections( IKRFluidIntegrantInterface& integrant, TSubclassOf<UKRItemDescriptor> descriptor )
{
	for( UKRPipeConnectionComponent* const Connection : integrant.GetPipeConnections() )
	{
		Connection->SetFluidDescriptor( descriptor );
	}
}

AKRPipeNetwork::AKRPipeNetwork()
{
	bReplicates = true;
	bAlwaysRelevant = true;
	NetDormancy = DORM_DormantAll; // A factory has hundreds of networks, and their fluid hardly ever changes.
}

void AKRPipeNetwork::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Clients get the id only when the actor first replicates. Later changes reach them through
	// the ids of the connections.
	DOREPLIFETIME_CONDITION( AKRPipeNetwork, mPipeNetworkID, COND_InitialOnly );
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRPipeNetwork, mFluidDescriptor, Pushed );
}

void AKRPipeNetwork::BeginPlay()
{
	Super::BeginPlay();
	// Unreal gives gravity in centimetres and with a negative sign, so -980 becomes 9.8 metres per
	// second squared.
	mGravity = FMath::Abs( GetWorld()->GetDefaultGravityZ() ) / 100.f;
	UKRWhenReady::Call( this, [ this ]( AKRPipeSubsystem& pipes ) { pipes.RegisterPipeNetwork( this ); } );
}

void AKRPipeNetwork::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( AKRPipeSubsystem* const Subsystem = endPlayReason == EEndPlayReason::Destroyed ? AKRPipeSubsystem::Get( GetWorld() ) : nullptr )
	{
		Subsystem->UnregisterPipeNetwork( this );
	}
	Super::EndPlay( endPlayReason );
}

// Copies the members into the array of script interfaces, from which PostLoadGame fills
// mFluidIntegrants again.
void AKRPipeNetwork::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	mFluidIntegrantScriptInterfaces.Reset( mFluidIntegrants.Num() );
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		// A dismantled building stays a member until the next rebuild, but is no longer saved.
		UObject* const Object = Integrant->_getUObject();
		if( !Cast<IKRSaveInterface>( Object ) || IKRSaveInterface::Execute_ShouldSave( Object ) )
		{
			mFluidIntegrantScriptInterfaces.Emplace( Integrant );
		}
	}
}

void AKRPipeNetwork::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	for( const TScriptInterface<IKRFluidIntegrantInterface>& Saved : mFluidIntegrantScriptInterfaces )
	{
		IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>( Saved.GetObject() );
		if( Integrant && IsValid( Saved.GetObject() ) ) // Content may have destroyed it during the load.
		{
			mFluidIntegrants.Add( Integrant );
		}
		else
		{
			UE_LOG( LogPipes, Warning, TEXT( "Found a null fluid integrant during load." ) );
		}
	}
	mFluidIntegrantScriptInterfaces.Empty();
	mNeedFullRebuild = true;

	// Only a damaged save has a negative id. If 0 is taken, registering gives the network a new id.
	mPipeNetworkID = FMath::Max( mPipeNetworkID, 0 );
}

void AKRPipeNetwork::SetPipeNetworkID( int32 networkID )
{
	mPipeNetworkID = networkID;
	if( mFluidIntegrants.IsEmpty() )
	{
		return;
	}
	UE_LOG( LogPipes, Log, TEXT( "%s::SetPipeNetworkID, resetting %i fluid integrants to the new id '%i'." ), *GetName(), mFluidIntegrants.Num(), networkID );
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		SetNetworkIDOfConnections( *Integrant, networkID );
	}
}

// Prefers a member at an open end of the network. If none is open, any member will do, so the
// first is returned; an empty network gives null.
IKRFluidIntegrantInterface* AKRPipeNetwork::GetFirstFluidIntegrant() const
{
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		if( Integrant->IsOpenEndOfNetwork() )
		{
			return Integrant;
		}
	}
	return mFluidIntegrants.IsEmpty() ? nullptr : mFluidIntegrants[ 0 ];
}

// Does not look for duplicates, so the caller must not add a member twice. The new member has the
// network id at once, but takes part in the simulation only after the rebuild requested here.
void AKRPipeNetwork::AddFluidIntegrant( IKRFluidIntegrantInterface* integrant )
{
	check( HasAuthority() );
	SetNetworkIDOfConnections( *integrant, mPipeNetworkID );
	mFluidIntegrants.Add( integrant );
	UE_LOG( LogPipes, Log, TEXT( "AddFluidIntegrant, '%s' added to network '%i', it now contains %i integrants." ), *GetNameSafe( integrant->_getUObject() ),
		mPipeNetworkID, mFluidIntegrants.Num() );
	mNeedFullRebuild = true;
}

void AKRPipeNetwork::RemoveFluidIntegrant( IKRFluidIntegrantInterface* integrant )
{
	check( HasAuthority() );
	// The connections must lose id and fluid, or they would go on exchanging items as part of a
	// network that no longer holds them.
	SetNetworkIDOfConnections( *integrant, INDEX_NONE );
	SetFluidOfConnections( *integrant, nullptr );
	const int32 NumRemoved = mFluidIntegrants.Remove( integrant );
	UE_LOG( LogPipes, Log, TEXT( "RemoveFluidIntegrant, '%s' removed from network '%i', network shrunk by %i, now contains %i integrants." ),
		*GetNameSafe( integrant->_getUObject() ), mPipeNetworkID, NumRemoved, mFluidIntegrants.Num() );
	OnFluidIntegrantsRemoved();
}

// Leaves the ids of the connections alone. MergeNetworks relies on this, as it has already given
// them the id of the surviving network.
void AKRPipeNetwork::RemoveAllFluidIntegrants()
{
	UE_LOG( LogPipes, Log, TEXT( "RemoveAllFluidIntegrants, removing %i integrants from network '%i'." ), mFluidIntegrants.Num(), mPipeNetworkID );
	mFluidIntegrants.Empty();
	OnFluidIntegrantsRemoved();
}

// Only the connections of the new list get the id. Members that are dropped keep the old one until
// somebody else writes it.
void AKRPipeNetwork::ReplaceFluidIntegrants( TArray<IKRFluidIntegrantInterface*> integrants )
{
	check( HasAuthority() );
	mFluidIntegrants = MoveTemp( integrants );
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		SetNetworkIDOfConnections( *Integrant, mPipeNetworkID );
	}
	OnFluidIntegrantsRemoved();
}

// Drops many members in one pass, together with those whose object is no longer valid. Their
// connections are not touched.
void AKRPipeNetwork::ForgetFluidIntegrants( const TSet<IKRFluidIntegrantInterface*>& departed )
{
	mFluidIntegrants.RemoveAll(
		[ &departed ]( IKRFluidIntegrantInterface* integrant ) { return departed.Contains( integrant ) || !IsValid( integrant->_getUObject() ); } );
	OnFluidIntegrantsRemoved();
}

// Junctions point straight at the fluid boxes of members. Waiting for the rebuild to clear them
// would leave pointers to boxes that may be gone.
void AKRPipeNetwork::OnFluidIntegrantsRemoved()
{
	mUpdateList.Reset();
	mValveInlets.Reset();
	mNeedFullRebuild = true;
}

void AKRPipeNetwork::MergeNetworks( AKRPipeNetwork* network )
{
	check( network );
	UE_LOG( LogPipes, Log, TEXT( "MergeNetworks, network '%i' with %i integrants, merged into '%i' with %i integrants." ), network->mPipeNetworkID,
		network->NumFluidIntegrants(), mPipeNetworkID, NumFluidIntegrants() );

	// Joining two networks of the same fluid is ordinary building, and is not worth the warning of a refused type.
	const bool IsSameFluid = mFluidDescriptor && mFluidDescriptor == network->mFluidDescriptor;
	// The fluid of the other network is also not asked for when this one has both a current and a
	// pending type.
	if( !IsSameFluid && !( mFluidDescriptor && mPendingFluidDescriptor ) )
	{
		TryPropagateFluidDescriptorFrom( network );
	}
	for( IKRFluidIntegrantInterface* const Integrant : network->mFluidIntegrants )
	{
		SetNetworkIDOfConnections( *Integrant, mPipeNetworkID );
	}
	// The members must be copied before the other network is emptied. Their connections then
	// already carry the new id.
	mFluidIntegrants.Append( network->mFluidIntegrants );
	network->RemoveAllFluidIntegrants();
	mRebuildUpdateList = true;
}

void AKRPipeNetwork::OnFullRebuildCompleted()
{
	mRebuildUpdateList = true;
	mNeedFullRebuild = false;
}

// Proposes a fluid for a network that has none. The type becomes current in PrepareSimulation, and
// until then mFluidDescriptor stays null.
void AKRPipeNetwork::TrySetFluidDescriptor( TSubclassOf<UKRItemDescriptor> descriptor )
{
	if( mFluidDescriptor )
	{
		UE_LOG( LogPipes, Warning, TEXT( "TrySetFluidDescriptor, failed to set new descriptor '%s' to network '%i' with an existing descriptor '%s'." ),
			*GetPathNameSafe( descriptor ), mPipeNetworkID, *GetPathNameSafe( mFluidDescriptor ) );
		return;
	}
	UE_LOG( LogPipes, Verbose, TEXT( "TrySetFluidDescriptor, set new descriptor '%s' to network '%i'." ), *GetPathNameSafe( descriptor ), mPipeNetworkID );

	const FScopeLock Lock( &mPendingFluidDescriptorLock );
	// Several worker threads may propose different fluids in the same step. The lowest path name
	// wins, so the result does not depend on which thread came first: A then B, and B then A, both
	// leave A. A caller that may touch the world replaces the pending type in any case.
	if( KRGameThread::CanTouchWorld() || !mPendingFluidDescriptor || ( descriptor && descriptor->GetPathName() < mPendingFluidDescriptor->GetPathName() ) )
	{
		mPendingFluidDescriptor = descriptor;
	}
}

void AKRPipeNetwork::TryPropagateFluidDescriptorFrom( const AKRPipeNetwork* network )
{
	UE_LOG( LogPipes, Verbose, TEXT( "TryPropagateFluidDescriptor, from network '%i' to network '%i'." ), network->mPipeNetworkID, mPipeNetworkID );
	if( network->ShouldRunSimulation() )
	{
		// A network that has not yet applied its fluid passes on the pending one.
		TrySetFluidDescriptor( network->mFluidDescriptor ? network->mFluidDescriptor : network->mPendingFluidDescriptor );
	}
}

void AKRPipeNetwork::UpdateFluidDescriptor( TSubclassOf<UKRItemDescriptor> descriptor )
{
	mFluidDescriptor = descriptor;
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRPipeNetwork, mFluidDescriptor, this );
	// Networks sleep by default, and a dormant actor would not send the new fluid.
	FlushNetDormancy();
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		SetFluidOfConnections( *Integrant, descriptor );
	}
	// Clearing the fluid keeps the last form, since there is no descriptor to read one from.
	if( descriptor )
	{
		mFluidForm = UKRItemDescriptor::GetForm( descriptor );
	}
}

void AKRPipeNetwork::FlushIntegrant( IKRFluidIntegrantInterface* integrant )
{
	if( integrant )
	{
		integrant->GetFluidBox()->Flush();
	}
}

void AKRPipeNetwork::FlushNetwork()
{
	if( !HasAuthority() )
	{
		return;
	}
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		FlushIntegrant( Integrant );
	}
	UpdateFluidDescriptor( nullptr );
	// A type still pending would otherwise come back in the next PrepareSimulation and undo the
	// flush.
	mPendingFluidDescriptor = nullptr;
}

void AKRPipeNetwork::PrepareSimulation()
{
	if( mRebuildUpdateList )
	{
		mRebuildUpdateList = false;
		RebuildUpdateList();
	}
	if( mPendingFluidDescriptor || mUpdateFluidDescriptor )
	{
		// Without a pending type, mUpdateFluidDescriptor writes the current fluid again, which
		// brings it to members that joined after it was set.
		UpdateFluidDescriptor( mPendingFluidDescriptor ? mPendingFluidDescriptor : mFluidDescriptor );
		mUpdateFluidDescriptor = false;
		mPendingFluidDescriptor = nullptr;
	}
}
