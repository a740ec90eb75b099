/*
 * Keeps the representations that stand for actors or places on the map and compass. Two lists run
 * side by side: one holds what this machine shows, the other what travels from the server to the
 * clients, and a representation can be in either or both. The server adds to the replicated list
 * first and then to the shown one, while a client lets the replicator create a copy, fill in its
 * values and then show it. Changes raise version counters, which the replicator compares with a
 * connection's state to decide what to send.
 */
#include "Representation/KRActorRepresentationManager.h"

#include "Engine/ActorChannel.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Map/KRMapCompassSettings.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRResourceNodeRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorRepresentationManager )

static constexpr float DefaultRepresentationNetFrequency = 30.f;

static TAutoConsoleVariable<float> CVarRepresentationManagerNetFrequency( TEXT( "net.RepresentationManager.NetFrequency" ), DefaultRepresentationNetFrequency,
	TEXT( "How many times per second should representations be updated for the clients. Larger values result in faster representation updates." ) );

// BeginPlay reads this and the frequency above once, so a new value takes effect for a manager
// that begins play afterwards.
static TAutoConsoleVariable<float> CVarRepresentationManagerMovingUpdateInterval( TEXT( "net.RepresentationManager.MovingUpdateInterval" ), 1.f,
	TEXT( "How frequently (in seconds) should the representations that are moving be updated and sent to the clients" ) );

static void CheckIsRepresentable( const AActor* realActor )
{
	check( realActor );
	checkf( realActor->GetClass()->ImplementsInterface( UKRActorRepresentationInterface::StaticClass() ),
		TEXT( "realActor->Implements< UKRActorRepresentationInterface >()" ) );
}

static UClass* GetRepresentationClassOrBase( TSubclassOf<UKRActorRepresentation> representationClass )
{
	return representationClass ? representationClass.Get() : UKRActorRepresentation::StaticClass();
}

static AKRPlayerState* GetFilterOwner( const APawn* pawn ) { return pawn ? pawn->GetPlayerState<AKRPlayerState>() : nullptr; }

AKRActorRepresentationManager* AKRActorRepresentationManager::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mActorRepresentationManager );
}

AKRActorRepresentationManager* AKRActorRepresentationManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mActorRepresentationManager );
}

AKRActorRepresentationManager::AKRActorRepresentationManager()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	// The replication graph takes its period from the class default object.
	NetUpdateFrequency = DefaultRepresentationNetFrequency;
}

void AKRActorRepresentationManager::BeginPlay()
{
	Super::BeginPlay();
	NetUpdateFrequency = CVarRepresentationManagerNetFrequency.GetValueOnGameThread();
	SetActorTickInterval( CVarRepresentationManagerMovingUpdateInterval.GetValueOnGameThread() );
}

void AKRActorRepresentationManager::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( HasAuthority() )
	{
		for( UKRActorRepresentation* const Representation : mMovingRepresentations )
		{
			Representation->UpdateActorLocationAndRotation();
		}
		// The new positions are in place before the counter moves. When the replicator sees a
		// different counter, it starts a fresh round of position updates for the connection.
		++mMovingUpdateCounter;
	}
}

void AKRActorRepresentationManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRActorRepresentationManager, mActorRepresentationReplicator );
}

// Creating

UKRActorRepresentation* AKRActorRepresentationManager::CreateAndAddNewRepresentation(
	AActor* realActor, bool isLocal, TSubclassOf<UKRActorRepresentation> representationClass )
{
	CheckIsRepresentable( realActor );
	// The shown list refuses a second representation of an actor in either case. One that is not
	// local must also be absent from the replicated list, which can hold a representation that
	// AddReplicatedRepresentation put there without showing it.
	if( FindActorRepresentation( realActor ) || ( !isLocal && FindByActor( mReplicatedRepresentations, mReplicatedRepresentationsByActor, realActor ) ) )
	{
		return nullptr;
	}

	const bool IsReplicated = HasAuthority() && !isLocal;
	const FGuid ID = IsReplicated ? MakeRepresentationID() : FGuid();
	const FName Name = IsReplicated ? GetReplicatedName( ID ) : FName( *FString::Printf( TEXT( "%s_Representation" ), *realActor->GetName() ) );
	UClass* const Class = GetRepresentationClassOrBase( representationClass );
	// NewObject with a name that is taken under this manager would rebuild the existing object in
	// place. A removed representation can hold its name until it is garbage collected, for example
	// when its actor is soon added again.
	UKRActorRepresentation* const Representation = NewObject<UKRActorRepresentation>( this, Class, MakeUniqueIfTaken( Class, Name ) );
	Representation->SetupActorRepresentation( realActor, isLocal, 0.f );
	// This has to come before AddRepresentation. A listener may remove the representation during
	// that broadcast, and an entry made afterwards would stay in the replicated list and be sent
	// to clients.
	if( IsReplicated )
	{
		AddToReplicatedList( Representation, ID );
	}
	AddRepresentation( Representation );
	return Representation;
}

// Builds a representation of a place and leaves it out of the lists. Being local, it is not marked
// for sending by Refresh, and being static, it is not moved by Tick.
UKRActorRepresentation* AKRActorRepresentationManager::CreateNewRepresentationNoActor( FVector location, UTexture2D* compassTexture, FLinearColor compassColor,
	float lifeSpan, bool shouldShowInCompass, bool shouldShowOnMap, ERepresentationType representationType,
	TSubclassOf<UKRActorRepresentation> representationClass )
{
	UKRActorRepresentation* const Representation = NewObject<UKRActorRepresentation>( this, GetRepresentationClassOrBase( representationClass ) );
	Representation->mIsLocal = true;
	Representation->mIsStatic = true;
	Representation->mShouldShowInCompass = shouldShowInCompass;
	Representation->mShouldShowOnMap = shouldShowOnMap;
	Representation->mFixedLocation = location;
	Representation->mRepresentationTexture = compassTexture;
	Representation->mRepresentationColor = compassColor;
	Representation->mRepresentationType = representationType;
	Representation->mCompassViewDistance = ECompassViewDistance::CVD_Always;
	Representation->TrySetupDestroyTimer( lifeSpan );
	return Representation;
}

UKRActorRepresentation* AKRActorRepresentationManager::CreateAndAddNewRepresentationNoActor( FVector location, UTexture2D* compassTexture,
	FLinearColor compassColor, float lifeSpan, bool shouldShowInCompass, bool shouldShowOnMap, ERepresentationType representationType,
	TSubclassOf<UKRActorRepresentation> representationClass )
{
	UKRActorRepresentation* const Representation = CreateNewRepresentationNoActor(
		location, compassTexture, compassColor, lifeSpan, shouldShowInCompass, shouldShowOnMap, representationType, representationClass );
	AddRepresentation( Representation );
	return Representation;
}

void AKRActorRepresentationManager::AddRepresentation( UKRActorRepresentation* representation )
{
	if( !representation )
	{
		return;
	}
	// All lists are complete before the broadcast, so that a listener may remove the representation again.
	mAllRepresentations.Add( representation );
	AddToIndex( mRepresentationsByActor, representation );
	// Tick needs the server's actor to read a new position from. A client gets its positions from
	// the replicator, so it collects none here.
	if( HasAuthority() && !representation->IsActorStatic() && representation->GetRealActor() )
	{
		mMovingRepresentations.Add( representation );
	}
	mOnActorRepresentationAdded.Broadcast( representation );
}

// Offers a representation that was built elsewhere to the clients. It does not go through
// AddRepresentation, so this machine does not show it unless that is called too.
void AKRActorRepresentationManager::AddReplicatedRepresentation( UKRActorRepresentation* representation )
{
	if( representation )
	{
		const FGuid ID = MakeRepresentationID();
		representation->Rename( *GetReplicatedName( ID ).ToString() );
		AddToReplicatedList( representation, ID );
	}
}

// Makes a client's copy for an identifier that it does not know yet. The copy is not in the shown
// list, because its values are still to be read; the replicator calls AddRepresentation after
// that.
UKRActorRepresentation* AKRActorRepresentationManager::CreateReplicatedRepresentation( UClass* representationClass, const FGuid& representationID )
{
	if( !representationClass || !representationClass->IsChildOf<UKRActorRepresentation>() || representationClass->HasAnyClassFlags( CLASS_Abstract ) )
	{
		return nullptr;
	}
	const FName Name = MakeUniqueIfTaken( representationClass, GetReplicatedName( representationID ) );
	UKRActorRepresentation* const Representation = NewObject<UKRActorRepresentation>( this, representationClass, Name, RF_Transient );
	Representation->SetIsOnClient( true );
	AddToReplicatedList( Representation, representationID );
	return Representation;
}

// Uses 30 bits of the identifier, so the number is never negative. With A = 0xC0000005 the mask
// leaves 5, and the macro stores 6, because 0 means that a name has no number; the name reads
// Representation_5. Two identifiers that agree in these bits get the same name, so callers check
// whether it is taken.
FName AKRActorRepresentationManager::GetReplicatedName( const FGuid& representationID )
{
	return FName( TEXT( "Representation" ), NAME_EXTERNAL_TO_INTERNAL( int32( representationID.A & 0x3fffffff ) ) );
}

// Draws identifiers until the derived name is free under this manager, so that the server needs no
// substitute name that the clients could not derive.
FGuid AKRActorRepresentationManager::MakeRepresentationID()
{
	FGuid ID;
	do
	{
		ID = FGuid::NewGuid();
	} while( StaticFindObjectFast( nullptr, this, GetReplicatedName( ID ) ) );
	return ID;
}

FName AKRActorRepresentationManager::MakeUniqueIfTaken( const UClass* representationClass, FName name )
{
	return StaticFindObjectFast( nullptr, this, name ) ? MakeUniqueObjectName( this, representationClass, name ) : name;
}

// The list and the map have to stay in step: the replicator walks the list to find changes and
// asks the map to find removals. The identifier is set first, since RemoveReplicatedRepresentation
// later finds the map entry by it.
void AKRActorRepresentationManager::AddToReplicatedList( UKRActorRepresentation* representation, const FGuid& representationID )
{
	representation->SetRepresentationID( representationID );
	mReplicatedRepresentations.Add( representation );
	mReplicatedRepresentationMap.Add( representationID, representation );
	AddToIndex( mReplicatedRepresentationsByActor, representation );
	++mReplicatedListVersion;
}

// Refreshing

bool AKRActorRepresentationManager::UpdateRepresentationOfActor( AActor* realActor )
{
	CheckIsRepresentable( realActor );
	UKRActorRepresentation* const Representation = FindActorRepresentation( realActor );
	if( Representation )
	{
		Refresh( Representation );
	}
	return Representation != nullptr;
}

bool AKRActorRepresentationManager::UpdateRepresentation( UKRActorRepresentation* representation )
{
	if( !mAllRepresentations.Contains( representation ) )
	{
		return false;
	}
	Refresh( representation );
	return true;
}

void AKRActorRepresentationManager::Refresh( UKRActorRepresentation* representation )
{
	representation->UpdateActorRepresentation();
	if( HasAuthority() && !representation->IsLocal() )
	{
		UpdateReplicatedRepresentation( representation );
	}
}

// Both counters are needed. The list version tells the replicator that a scan is worthwhile, and
// the representation's own version tells it what to send: if it rises from 3 to 4 and a connection
// has stored 3, the representation is queued. Several calls before the next scan lead to one
// entry.
void AKRActorRepresentationManager::UpdateReplicatedRepresentation( UKRActorRepresentation* representation )
{
	if( representation )
	{
		++representation->mReplicationVersion;
		++mReplicatedListVersion;
	}
}

// Removing

bool AKRActorRepresentationManager::RemoveRepresentationOfActor( AActor* realActor )
{
	UKRActorRepresentation* const Representation = FindActorRepresentation( realActor );
	if( !Representation )
	{
		return false;
	}
	// The replicated entry goes first. RemoveRepresentation broadcasts, and a listener that
	// creates a new replicated representation for the actor at that moment would be refused if the
	// old one were still listed.
	if( HasAuthority() && !Representation->IsLocal() )
	{
		RemoveReplicatedRepresentation( Representation );
	}
	RemoveRepresentation( Representation );
	return true;
}

// Leaves the replicated list alone. The broadcast comes last, so a listener that searches the
// shown list no longer finds the representation.
void AKRActorRepresentationManager::RemoveRepresentation( UKRActorRepresentation* representation )
{
	if( representation )
	{
		mAllRepresentations.Remove( representation );
		mMovingRepresentations.Remove( representation );
		RemoveFromIndex( mRepresentationsByActor, representation );
		mOnActorRepresentationRemoved.Broadcast( representation );
	}
}

void AKRActorRepresentationManager::RemoveReplicatedRepresentation( UKRActorRepresentation* representation )
{
	if( representation )
	{
		mReplicatedRepresentations.Remove( representation );
		mReplicatedRepresentationMap.Remove( representation->GetRepresentationID() );
		RemoveFromIndex( mReplicatedRepresentationsByActor, representation );
		++mReplicatedListVersion;
	}
}

// Finding

UKRActorRepresentation* AKRActorRepresentationManager::FindActorRepresentation( AActor* realActor ) const
{
	return FindByActor( mAllRepresentations, mRepresentationsByActor, realActor );
}

// The list and the index must belong together. The server looks the actor up in the index, while a
// client walks the list and compares network GUIDs as well, because AddToIndex adds nothing there.
UKRActorRepresentation* AKRActorRepresentationManager::FindByActor(
	const FRepresentationList& list, const FRepresentationsByActor& index, const AActor* realActor ) const
{
	if( !realActor )
	{
		return nullptr;
	}
	if( HasAuthority() )
	{
		return index.FindRef( FObjectKey( realActor ) ).Get();
	}
	const FNetworkGUID Guid = FindNetworkGUIDForActor( realActor );
	for( UKRActorRepresentation* const Representation : list )
	{
		if( Representation->IsSameRealActor( realActor, Guid ) )
		{
			return Representation;
		}
	}
	return nullptr;
}

// The first entry of an actor stays if another representation of it is added. RemoveFromIndex
// therefore removes an entry only if it points to the given representation.
void AKRActorRepresentationManager::AddToIndex( FRepresentationsByActor& index, UKRActorRepresentation* representation ) const
{
	if( const AActor* const RealActor = HasAuthority() ? representation->GetRealActor() : nullptr )
	{
		index.FindOrAdd( FObjectKey( RealActor ), representation );
	}
}

void AKRActorRepresentationManager::RemoveFromIndex( FRepresentationsByActor& index, const UKRActorRepresentation* representation ) const
{
	const FObjectKey Key( representation->GetRealActor() );
	if( index.FindRef( Key ).Get() == representation )
	{
		index.Remove( Key );
	}
}

UKRResourceNodeRepresentation* AKRActorRepresentationManager::FindResourceNodeRepresentation( const AKRResourceNodeBase* resourceNode ) const
{
	for( UKRActorRepresentation* const Representation : mAllRepresentations )
	{
		UKRResourceNodeRepresentation* const NodeRepresentation = Cast<UKRResourceNodeRepresentation>( Representation );
		if( NodeRepresentation && NodeRepresentation->GetResourceNode() == resourceNode )
		{
			return NodeRepresentation;
		}
	}
	return nullptr;
}

// The map holds weak pointers, so it does not keep the state of a closed connection alive.
// Clearing the expired ones here keeps the map from growing as players come and go.
void AKRActorRepresentationManager::SetClientState( UNetConnection* connection, const TSharedRef<FKRActorRepresentationReplicatorDeltaState>& state ) const
{
	for( auto It = mClientStates.CreateIterator(); It; ++It )
	{
		if( !It->Value.IsValid() )
		{
			It.RemoveCurrent();
		}
	}
	mClientStates.Add( connection, state );
}

// Tells whether the delta that first carried the representation has arrived. If that was delta 5
// and 7 have been written, two have followed. With two bunches unacknowledged, they can be those
// of 6 and 7, so 5 is through; with three, 5 may be among them. A connection without a state gives
// false.
bool AKRActorRepresentationManager::HasClientReceived( const UKRActorRepresentation* representation, UNetConnection* connection ) const
{
	const TSharedPtr<FKRActorRepresentationReplicatorDeltaState> State = mClientStates.FindRef( connection ).Pin();
	const int32* const Delta = State ? State->KnownRepresentations.Find( representation->GetRepresentationID() ) : nullptr;
	const UActorChannel* const Channel = connection->FindActorChannelRef( this );

	// Every delta is at least one reliable bunch. So a delta has arrived if no more bunches are on their way than deltas have followed it.
	return Delta && Channel && State->NumDeltas - *Delta >= Channel->NumOutRec;
}

// A server connection exists on a client alone. Elsewhere this is null, and the two lookups below
// give an invalid GUID or no actor.
UPackageMap* AKRActorRepresentationManager::GetServerPackageMap() const
{
	const UNetDriver* const Driver = GetWorld()->GetNetDriver();
	return Driver && Driver->ServerConnection ? Driver->ServerConnection->PackageMap : nullptr;
}

FNetworkGUID AKRActorRepresentationManager::FindNetworkGUIDForActor( const AActor* actor ) const
{
	const UPackageMap* const PackageMap = GetServerPackageMap();
	return PackageMap ? PackageMap->GetNetGUIDFromObject( actor ) : FNetworkGUID();
}

AActor* AKRActorRepresentationManager::FindActorForNetworkGUID( const FNetworkGUID& guid ) const
{
	UPackageMap* const PackageMap = guid.IsValid() ? GetServerPackageMap() : nullptr;
	// Null is an ordinary result, since the actor may not exist on this client at the moment.
	return PackageMap ? Cast<AActor>( PackageMap->GetObjectFromNetGUID( guid, true ) ) : nullptr;
}

void AKRActorRepresentationManager::GetAllActorRepresentations( TArray<UKRActorRepresentation*>& out_representations ) const
{
	out_representations.Append( mAllRepresentations );
}

// Filters and view distances

void AKRActorRepresentationManager::SetMapRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type, bool visible )
{
	if( AKRPlayerState* const PlayerState = GetFilterOwner( owningPlayerPawn ) )
	{
		// Stored before the broadcast, so that a listener that asks for the filter gets the new
		// value.
		PlayerState->SetMapFilter( type, visible );
		mOnActorRepresentationTypeFilteredOnMap.Broadcast( type, visible );
	}
}

// The player state stores the hidden types, so a type is visible until it is filtered out.
bool AKRActorRepresentationManager::GetMapRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type ) const
{
	const AKRPlayerState* const PlayerState = GetFilterOwner( owningPlayerPawn );
	return !PlayerState || !PlayerState->GetFilteredOutMapTypes().Contains( type );
}

void AKRActorRepresentationManager::SetCompassRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type, bool visible )
{
	if( AKRPlayerState* const PlayerState = GetFilterOwner( owningPlayerPawn ) )
	{
		PlayerState->SetCompassFilter( type, visible );
		mOnActorRepresentationTypeFilteredOnCompass.Broadcast( type, visible );
	}
}

bool AKRActorRepresentationManager::GetCompassRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type ) const
{
	const AKRPlayerState* const PlayerState = GetFilterOwner( owningPlayerPawn );
	return !PlayerState || !PlayerState->GetFilteredOutCompassTypes().Contains( type );
}

void AKRActorRepresentationManager::SetCompassViewDistanceForActorRepresentation(
	UKRActorRepresentation* actorRepresentation, ECompassViewDistance viewDistance )
{
	if( !actorRepresentation )
	{
		return;
	}
	// On a client the choice stays with its own copy. On the server it goes to the
	// representation's source, and without one nothing happens.
	if( !HasAuthority() )
	{
		actorRepresentation->SetLocalCompassViewDistance( viewDistance );
	}
	else if( IKRActorRepresentationInterface* const Source = actorRepresentation->GetSource() )
	{
		Source->SetActorCompassViewDistance( viewDistance );
	}
}

float AKRActorRepresentationManager::GetDistanceValueFromCompassViewDistance( ECompassViewDistance compassViewDistance ) const
{
	if( const float* const Distance = GetDefault<UKRMapCompassSettings>()->mCompassViewDistances.Find( compassViewDistance ) )
	{
		return *Distance;
	}
	// A missing entry is reported once for a value, so that repeated calls do not fill the log.
	if( !mReportedViewDistances.Contains( compassViewDistance ) )
	{
		mReportedViewDistances.Add( compassViewDistance );
		UE_LOG( LogGame, Warning, TEXT( "mCompassViewDistances has no entry for %s, so 0 is used" ), *UEnum::GetValueAsString( compassViewDistance ) );
	}
	return 0.f;
}

void AKRActorRepresentationManager::DumpActorRepresentations() const
{
	UE_LOG( LogGame, Log, TEXT( "Num Replicated Representations: %i" ), mReplicatedRepresentations.Num() );
	for( int32 Index = 0; Index < mReplicatedRepresentations.Num(); ++Index )
	{
		UE_LOG( LogGame, Log, TEXT( "[ %i ] %s" ), Index, *GetFullNameSafe( mReplicatedRepresentations[ Index ] ) );
	}
}
