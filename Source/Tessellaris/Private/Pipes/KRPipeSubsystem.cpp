/*
 * Keeps the pipe networks by id, decides which network each fluid integrant belongs to, and
 * simulates the networks once per tick. Registering an integrant puts it into the network of a
 * connected partner, merges networks where its partners lie in different ones, or creates a new
 * one. The link between the two is the network id: integrants carry it, and mNetworks turns it
 * into the actor. Tick first rebuilds marked networks and verifies queued integrants on the game
 * thread, and only then hands the networks to worker tasks.
 */
#include "Pipes/KRPipeSubsystem.h"

#include "Async/ParallelFor.h"
#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Factory/KRFactoryTickSettings.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeNetwork.h"
#include "ProfilingDebugging/CsvProfiler.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeSubsystem )

// Read anew in each SimulatePipeNetworks call, so a change works from the next tick on. At 0 the
// same batches run one after the other on the calling thread.
static TAutoConsoleVariable<int32> CVarUseParallelPipeSimulation(
	TEXT( "t.UseParallelPipeSimulation" ), 1, TEXT( "QVT: Enable / Disable All Pipe Simulation Parallelization\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// Accepts null, so a log line may use it before the pointer has been checked.
static FString GetFluidIntegrantName( const IKRFluidIntegrantInterface* integrant ) { return GetNameSafe( integrant ? integrant->_getUObject() : nullptr ); }

AKRPipeSubsystem::AKRPipeSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
}

AKRPipeSubsystem* AKRPipeSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mPipeSubsystem ); }

AKRPipeSubsystem* AKRPipeSubsystem::GetPipeSubsystem( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mPipeSubsystem );
}

// Returns null for a building inside a blueprint designer and wherever the subsystem has no
// authority, so callers need only a null check before they change a network.
AKRPipeSubsystem* AKRPipeSubsystem::GetForSimulating( const AKRBuildable& buildable )
{
	// On a client, the content may have spawned the building, which then has authority there.
	AKRPipeSubsystem* const Subsystem = buildable.GetBlueprintDesigner() ? nullptr : Get( buildable.GetWorld() );
	return Subsystem && Subsystem->HasAuthority() ? Subsystem : nullptr;
}

// Takes the building out of its network only when it is destroyed. With other reasons, such as
// quitting, no network is taken apart. The building must implement the integrant interface,
// because the removal checks for null.
void AKRPipeSubsystem::OnBuildableEndPlay( AKRBuildable& buildable, EEndPlayReason::Type endPlayReason )
{
	if( AKRPipeSubsystem* const Subsystem = endPlayReason == EEndPlayReason::Destroyed ? GetForSimulating( buildable ) : nullptr )
	{
		Subsystem->UnregisterFluidIntegrant( Cast<IKRFluidIntegrantInterface>( &buildable ) );
	}
}

void AKRPipeSubsystem::Tick( float dt )
{
	CSV_SCOPED_TIMING_STAT_GLOBAL( Fluids );
	Super::Tick( dt );

	RebuildMarkedPipeNetworks();
	if( !mIntegrantsToVerify.IsEmpty() )
	{
		VerifyFluidIntegrants();
		// Networks marked during the verification are rebuilt now, before they are simulated, and
		// not one tick later.
		RebuildMarkedPipeNetworks();
	}
	SimulatePipeNetworks( dt );
	Debug_ProbeIntegrant();
}

// Networks can run at the same time because FindPartnerInNetwork keeps each junction within one
// network, so two tasks never write to the same box.
void AKRPipeSubsystem::SimulatePipeNetworks( float dt )
{
	mSimulatedNetworks.Reset();
	for( const auto& Entry : mNetworks )
	{
		if( Entry.Value && Entry.Value->ShouldRunSimulation() )
		{
			mSimulatedNetworks.Add( Entry.Value );
		}
	}

	// A small network takes less time than a worker needs to fetch it, so a worker gets several of them at once.
	constexpr int32 LeastMembersInBatch = 100;
	// Each entry is the index of the first network in a batch. Networks with 60, 50, 10, 200 and 5
	// members give the begins 0, 2 and 4: the first two reach 110, the next two 210, and the last
	// stays alone, though it has fewer than 100.
	TArray<int32, TInlineAllocator<256>> BatchBegins = { 0 };
	int32 NumMembers = 0;
	for( int32 Index = 0; Index < mSimulatedNetworks.Num(); ++Index )
	{
		if( NumMembers >= LeastMembersInBatch )
		{
			BatchBegins.Add( Index );
			NumMembers = 0;
		}
		// Runs on the calling thread, one network after the other, before the first task starts.
		mSimulatedNetworks[ Index ]->PrepareSimulation();
		NumMembers += mSimulatedNetworks[ Index ]->NumFluidIntegrants();
	}
	// Counted before the end mark is added, which begins no batch but gives the last one its end.
	// Without networks the list becomes 0, 0: one batch whose loop does nothing.
	const int32 NumBatches = BatchBegins.Num();
	BatchBegins.Add( mSimulatedNetworks.Num() );

	const UKRFactoryTickSettings* const Settings = GetDefault<UKRFactoryTickSettings>();
	const FFactorySubSteps Steps = FFactorySubSteps::Cut( dt, Settings->mMaxFactoryDeltaTime, Settings->mMaxSubsteps );
	// ParallelFor returns only when the last batch is done, so the tasks may hold BatchBegins by
	// reference and read mSimulatedNetworks, which must not change meanwhile. Batches differ in
	// cost, as one large network can fill a batch by itself, hence Unbalanced.
	ParallelFor(
		TEXT( "SimulatePipeNetworks" ), NumBatches, 1,
		[ this, Steps, &BatchBegins ]( int32 batch )
		{
			for( int32 Index = BatchBegins[ batch ]; Index < BatchBegins[ batch + 1 ]; ++Index )
			{
				// A network takes all its steps before the next one begins. This order is possible
				// because networks exchange no fluid during a step.
				for( int32 Step = 0; Step < Steps.Num; ++Step )
				{
					mSimulatedNetworks[ Index ]->UpdateSimulation( Steps.Delta );
				}
			}
		},
		CVarUseParallelPipeSimulation.GetValueOnGameThread() != 0 ? EParallelForFlags::Unbalanced : EParallelForFlags::ForceSingleThread );
}

// With the counter at 7 and the ids 7 and 8 taken, this returns 9 and leaves the counter at 10.
// The counter goes from MAX_int32 to 0, as an overflow would lead to negative values and in the
// end to INDEX_NONE.
int32 AKRPipeSubsystem::GenerateUniqueID()
{
	int32 NewID = INDEX_NONE;
	do
	{
		NewID = mIDCounter;
		mIDCounter = mIDCounter == MAX_int32 ? 0 : mIDCounter + 1;
	} while( mNetworks.Contains( NewID ) );
	return NewID;
}

void AKRPipeSubsystem::RegisterPipeNetwork( AKRPipeNetwork* network )
{
	checkf( network->GetPipeNetworkID() != INDEX_NONE, TEXT( "Must assign a pipe network id before registering." ) );
	// A client keeps the server's ids. It may hear of a new network before it hears that the former one with the same id has gone.
	if( HasAuthority() && mNetworks.Contains( network->GetPipeNetworkID() ) )
	{
		const int32 NewID = GenerateUniqueID();
		UE_LOG( LogPipes, Warning, TEXT( "RegisterPipeNetwork, Pipe network registered twice or duplicate id '%i', generating a new one '%i'." ),
			network->GetPipeNetworkID(), NewID );
		// If this same network is already listed, its old entry must go, or it would stand in the
		// map under two ids and two tasks could simulate it at once. If another network holds the
		// id, that one keeps it.
		if( FindPipeNetwork( network->GetPipeNetworkID() ) == network )
		{
			mNetworks.Remove( network->GetPipeNetworkID() );
		}
		network->SetPipeNetworkID( NewID );
	}
	UE_LOG( LogPipes, Log, TEXT( "RegisterPipeNetwork, registering network '%i' with %i initial integrants." ), network->GetPipeNetworkID(),
		network->NumFluidIntegrants() );
	// On a client, this replaces a former network that still holds the id.
	mNetworks.Add( network->GetPipeNetworkID(), network );
}

void AKRPipeSubsystem::UnregisterPipeNetwork( AKRPipeNetwork* network )
{
	if( !IsValid( network ) )
	{
		UE_LOG( LogPipes, Warning, TEXT( "UnregisterPipeNetwork, network is null." ) );
		return;
	}
	UE_LOG( LogPipes, Log, TEXT( "UnregisterPipeNetwork, unregistering network '%i'." ), network->GetPipeNetworkID() );
	// The id alone is not enough: a newer network may have taken over the entry, and it must stay
	// when the former one unregisters.
	if( FindPipeNetwork( network->GetPipeNetworkID() ) == network )
	{
		mNetworks.Remove( network->GetPipeNetworkID() );
	}
	mDisplayDebugNetworkList.Remove( network );
}

int32 AKRPipeSubsystem::CreatePipeNetwork()
{
	const int32 NetworkID = GenerateUniqueID();
	UE_LOG( LogPipes, Log, TEXT( "CreatePipeNetwork, creating network '%i'." ), NetworkID );

	// Spawning is deferred so that the id is set before the network begins play, since
	// RegisterPipeNetwork insists on one. The network must be in mNetworks by the time this method
	// returns, because RegisterFluidIntegrant looks it up at once.
	AKRPipeNetwork* const Network = GetWorld()->SpawnActorDeferred<AKRPipeNetwork>( AKRPipeNetwork::StaticClass(), FTransform::Identity );
	check( Network );
	Network->SetPipeNetworkID( NetworkID );
	Network->FinishSpawning( FTransform::Identity );
	return NetworkID;
}

void AKRPipeSubsystem::RemovePipeNetwork( int32 networkID )
{
	AKRPipeNetwork* const Network = FindPipeNetwork( networkID );
	if( !Network )
	{
		UE_LOG( LogPipes, Warning, TEXT( "RemovePipeNetwork, network '%i' could not be found." ), networkID );
		return;
	}
	// Members would be left with an id that no longer leads to a network.
	check( Network->NumFluidIntegrants() == 0 );
	mNetworks.Remove( networkID );
	Network->Destroy();
	UE_LOG( LogPipes, Log, TEXT( "RemovePipeNetwork, network '%i' removed." ), networkID );
}

// The first network takes in the second. The ids must differ, and if either network is not found,
// both stay as they are and only a warning is logged.
void AKRPipeSubsystem::MergePipeNetworks( int32 first, int32 second )
{
	check( first != INDEX_NONE );
	check( second != INDEX_NONE );
	check( first != second );
	UE_LOG( LogPipes, Log, TEXT( "MergePipeNetworks, merging network '%i' (source) into '%i' (target)." ), second, first );

	AKRPipeNetwork* const Target = FindPipeNetwork( first );
	AKRPipeNetwork* const Source = FindPipeNetwork( second );
	if( Target && Source )
	{
		Target->MergeNetworks( Source );
	}
	else
	{
		UE_LOG( LogPipes, Warning, TEXT( "MergePipeNetwork failed, failed to find one or more networks. Target '%i', Source '%i'" ), first, second );
	}
}

void AKRPipeSubsystem::TrySetNetworkFluidDescriptor( int32 networkID, TSubclassOf<UKRItemDescriptor> fluidDescriptor )
{
	if( AKRPipeNetwork* const Network = FindPipeNetwork( networkID ) )
	{
		Network->TrySetFluidDescriptor( fluidDescriptor );
	}
}

void AKRPipeSubsystem::RegisterFluidIntegrant( IKRFluidIntegrantInterface* fluidIntegrant )
{
	UE_LOG( LogPipes, Log, TEXT( "RegisterFluidIntegrant, adding '%s'." ), *GetFluidIntegrantName( fluidIntegrant ) );
	// An id that is set before this call did not come from it, so the next tick has to verify it.
	if( fluidIntegrant->GetIntegrantNetworkID() != INDEX_NONE )
	{
		VerifyFluidIntegrantOnNextTick( fluidIntegrant );
	}

	// The first partner with a registered network decides where the integrant goes, and later ones
	// can only cause merges. With partners in the networks 3, 3 and 5, it joins 3, skips the
	// second, and then 5 is merged into 3.
	for( const UKRPipeConnectionComponent* const Connection : fluidIntegrant->GetPipeConnections() )
	{
		// During a load the partner's network may register later, or never. The rebuild on the next tick joins such partners.
		const UKRPipeConnectionComponent* const Partner = Connection->GetPipeConnection();
		if( Partner && FindPipeNetwork( Partner->GetPipeNetworkID() ) )
		{
			AddFluidIntegrantToNetwork( fluidIntegrant, Partner->GetPipeNetworkID() );
		}
	}
	// Still without an id, so no partner had a registered network.
	if( fluidIntegrant->GetIntegrantNetworkID() == INDEX_NONE )
	{
		AddFluidIntegrantToNetwork( fluidIntegrant, CreatePipeNetwork() );
	}
}

void AKRPipeSubsystem::UnregisterFluidIntegrant( IKRFluidIntegrantInterface* fluidIntegrant )
{
	UE_LOG( LogPipes, Log, TEXT( "UnregisterFluidIntegrant, removing '%s'." ), *GetFluidIntegrantName( fluidIntegrant ) );
	RemoveFluidIntegrantFromNetwork( fluidIntegrant );
}

void AKRPipeSubsystem::VerifyFluidIntegrantOnNextTick( IKRFluidIntegrantInterface* fluidIntegrant )
{
	mIntegrantsToVerify.Add( fluidIntegrant->_getUObject() );
}

// An integrant is in one network at most, so a second network that it touches is merged into its
// present one. The network must exist only when the integrant has none yet; a failed merge just
// logs a warning.
void AKRPipeSubsystem::AddFluidIntegrantToNetwork( IKRFluidIntegrantInterface* fluidIntegrant, int32 networkID )
{
	check( fluidIntegrant );
	check( networkID != INDEX_NONE );

	const int32 CurrentID = fluidIntegrant->GetIntegrantNetworkID();
	if( CurrentID == networkID )
	{
		UE_LOG( LogPipes, Verbose, TEXT( "AddFluidIntegrantToNetwork, skipping '%s' to network '%i', already connected." ),
			*GetFluidIntegrantName( fluidIntegrant ), networkID );
	}
	else if( CurrentID != INDEX_NONE )
	{
		MergePipeNetworks( CurrentID, networkID );
	}
	else
	{
		AKRPipeNetwork* const Network = FindPipeNetwork( networkID );
		check( Network );
		UE_LOG( LogPipes, Log, TEXT( "AddFluidIntegrantToNetwork, add '%s' to network '%i'." ), *GetFluidIntegrantName( fluidIntegrant ), networkID );
		Network->AddFluidIntegrant( fluidIntegrant );
	}
}

// Removing an integrant that has no network is harmless and logged only as Verbose. If its id
// leads to no network, a warning is logged and the integrant keeps the id.
void AKRPipeSubsystem::RemoveFluidIntegrantFromNetwork( IKRFluidIntegrantInterface* fluidIntegrant )
{
	check( fluidIntegrant );
	UE_LOG( LogPipes, Log, TEXT( "RemoveFluidIntegrantFromNetwork, removing '%s'." ), *GetFluidIntegrantName( fluidIntegrant ) );

	const int32 NetworkID = fluidIntegrant->GetIntegrantNetworkID();
	if( NetworkID == INDEX_NONE )
	{
		UE_LOG( LogPipes, Verbose, TEXT( "RemoveFluidIntegrant, skipping '%s', not part of a network." ), *GetFluidIntegrantName( fluidIntegrant ) );
	}
	else if( AKRPipeNetwork* const Network = FindPipeNetwork( NetworkID ) )
	{
		Network->RemoveFluidIntegrant( fluidIntegrant );
	}
	else
	{
		UE_LOG( LogPipes, Warning, TEXT( "RemoveFluidIntegrant, failed to remove '%s' from network '%i', network not found." ),
			*GetFluidIntegrantName( fluidIntegrant ), NetworkID );
	}
}

// Does nothing on a client or for an actor that is null or being destroyed. An integrant without a
// network is passed over without a log entry.
void AKRPipeSubsystem::FlushIntegrant( AActor* integrantActor )
{
	if( !IsValid( integrantActor ) || !HasAuthority() )
	{
		return;
	}
	IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>( integrantActor );
	if( !Integrant )
	{
		UE_LOG(
			LogPipes, Warning, TEXT( "Attempt to flush on Actor { %s } failed! Does not implement IKRFluidIntegrantInterface!" ), *integrantActor->GetName() );
	}
	else if( AKRPipeNetwork* const Network = FindPipeNetwork( Integrant->GetIntegrantNetworkID() ) )
	{
		Network->FlushIntegrant( Integrant );
	}
}

// Does not check authority itself, unlike the two methods that take an actor, so a direct caller
// has to see to that.
void AKRPipeSubsystem::FlushPipeNetwork( int32 networkID )
{
	if( AKRPipeNetwork* const Network = FindPipeNetwork( networkID ) )
	{
		Network->FlushNetwork();
	}
}

void AKRPipeSubsystem::FlushPipeNetworkFromIntegrant( AActor* integrantActor )
{
	if( !IsValid( integrantActor ) || !HasAuthority() )
	{
		return;
	}
	if( IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>( integrantActor ) )
	{
		// This reaches the whole network, whereas FlushIntegrant passes on the single integrant.
		// An id without a network has no effect.
		FlushPipeNetwork( Integrant->GetIntegrantNetworkID() );
	}
	else
	{
		UE_LOG( LogPipes, Warning, TEXT( "Attempt to flush network on Actor { %s } failed! Does not implement IKRFluidIntegrantInterface!" ),
			*integrantActor->GetName() );
	}
}
