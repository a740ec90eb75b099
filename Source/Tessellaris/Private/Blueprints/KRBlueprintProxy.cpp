/*
 * Ties together the buildings placed from one blueprint so that they can be looked at and
 * dismantled as a unit. Members are either building actors or lightweight instances, the latter
 * known by class and index. The server keeps both lists and replicates them, and the proxy
 * destroys itself there when a removal leaves both empty. Name and bounds are set through
 * SetBlueprint, and the OnRep functions derive the descriptor and the collision box from them on
 * server and client alike.
 */
#include "Blueprints/KRBlueprintProxy.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Components/BoxComponent.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintProxy )

AKRBlueprintProxy::AKRBlueprintProxy()
{
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );

	mBoundingBox = CreateDefaultSubobject<UBoxComponent>( TEXT( "Bounding Box" ) );
	mBoundingBox->SetupAttachment( RootComponent );
	mBoundingBox->SetMobility( EComponentMobility::Static );
	mBoundingBox->SetHiddenInGame( true );
	// The box exists for queries: the build gun hits it, while holograms merely overlap it and can
	// still be placed inside.
	mBoundingBox->SetCollisionObjectType( KRCollisionChannel::BlueprintProxy );
	mBoundingBox->SetCollisionResponseToChannel( KRCollisionChannel::Hologram, ECR_Overlap );
	mBoundingBox->SetCollisionResponseToChannel( KRCollisionChannel::BuildGun, ECR_Block );
}

void AKRBlueprintProxy::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Name and bounds are sent once, with the first replication of the actor. Changes made later
	// do not reach clients that already have the proxy.
	DOREPLIFETIME_CONDITION( AKRBlueprintProxy, mBlueprintName, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBlueprintProxy, mLocalBounds, COND_InitialOnly );
	DOREPLIFETIME( AKRBlueprintProxy, mBuildables );
	DOREPLIFETIME( AKRBlueprintProxy, mLightweightClassAndIndices );
}

void AKRBlueprintProxy::BeginPlay()
{
	Super::BeginPlay();
	// OnRep functions written in C++ are not called on the server by replication, so it calls them
	// itself. Name and bounds must therefore be set before play begins.
	if( HasAuthority() )
	{
		OnRep_LocalBounds();
		OnRep_BlueprintName();
	}
}

void AKRBlueprintProxy::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Lightweight instances are no actors and may outlive the proxy, so their link to it is
	// cleared here. An index without runtime data is passed over.
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		for( const FBuildableClassLightweightIndices& Entry : mLightweightClassAndIndices )
		{
			for( const int32 Index : Entry.Indices )
			{
				if( FRuntimeBuildableInstanceData* const Lightweight = Lightweights->GetRuntimeDataForBuildableClassAndIndex( Entry.BuildableClass, Index ) )
				{
					Lightweight->BlueprintProxy.Reset();
				}
			}
		}
	}
	Super::EndPlay( endPlayReason );
}

// Stores the values without touching the box, which BeginPlay does later. The descriptor must not
// be null.
void AKRBlueprintProxy::SetBlueprint( UKRBlueprintDescriptor* descriptor, const FBox& localBounds )
{
	mBlueprintDescriptor = descriptor;
	mBlueprintName = descriptor->GetItemNameFromInstance();
	mLocalBounds = localBounds;
}

void AKRBlueprintProxy::OnRep_LocalBounds()
{
	// A static component may not be moved during play, so the box is movable just for this change.
	// Bounds from (0, 0, 0) to (800, 400, 200) put its center at (400, 200, 100), and the extent
	// is the same, being half of each side.
	mBoundingBox->SetMobility( EComponentMobility::Movable );
	mBoundingBox->SetRelativeLocation( mLocalBounds.GetCenter() );
	mBoundingBox->SetBoxExtent( mLocalBounds.GetExtent() );
	mBoundingBox->SetMobility( EComponentMobility::Static );
}

void AKRBlueprintProxy::OnRep_BlueprintName()
{
	if( const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		// The lookup finds nothing while the blueprint is unknown on this machine.
		// GetBlueprintDescriptor then tries again.
		mBlueprintDescriptor = Blueprints->GetBlueprintDescriptorByName( mBlueprintName );
	}
	UE_CLOG( !IsValid( mBlueprintDescriptor ), LogFactoryBlueprint, Verbose, TEXT( "BlueprintProxy was unable to cache BlueprintDescriptor from name: \"%s\"" ),
		*mBlueprintName.ToString() );
}

UKRBlueprintDescriptor* AKRBlueprintProxy::GetBlueprintDescriptor()
{
	// The lookup is repeated on each call until it succeeds, and the result is kept from then on.
	if( !IsValid( mBlueprintDescriptor ) )
	{
		OnRep_BlueprintName();
	}
	return mBlueprintDescriptor;
}

bool AKRBlueprintProxy::CanDismantle_Implementation() const
{
	// One valid building that refuses is enough to block the whole blueprint. Invalid entries do
	// not count, and a proxy made up of lightweights alone can be dismantled.
	return !mBuildables.ContainsByPredicate(
		[]( const AKRBuildable* buildable ) { return IsValid( buildable ) && !IKRDismantleInterface::Execute_CanDismantle( buildable ); } );
}

void AKRBlueprintProxy::GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const
{
	for( AKRBuildable* const Buildable : mBuildables )
	{
		out_dismantleDependencies.Add( Buildable );
	}
}

void AKRBlueprintProxy::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	for( AKRBuildable* const Buildable : mBuildables )
	{
		// The caller's array may already contain some of the buildings, so they are not added
		// twice.
		out_childDismantleActors.AddUnique( Buildable );
	}
}

void AKRBlueprintProxy::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	for( const AKRBuildable* const Buildable : mBuildables )
	{
		// The check for support comes first, so buildings without disqualifiers are not asked for
		// them.
		if( IsValid( Buildable ) && Execute_SupportsDismantleDisqualifiers( Buildable ) )
		{
			Execute_GetDismantleDisqualifiers( Buildable, out_dismantleDisqualifiers, allSelectedActors );
		}
	}
}

FVector AKRBlueprintProxy::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	const FVector Extent = mBoundingBox->GetScaledBoxExtent();
	// The extent is half a side, so the radius is half the shorter horizontal side: 200 for a box
	// of 800 by 400.
	out_radius = static_cast<float>( FMath::Min( Extent.X, Extent.Y ) );
	return GetActorLocation();
}

void AKRBlueprintProxy::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	if( AKRLightweightBuildableSubsystem* const Lightweights = HasAnyLightweightInstances() ? AKRLightweightBuildableSubsystem::Get( GetWorld() ) : nullptr )
	{
		Lightweights->BlueprintProxyHoveredForDismantle( this );
	}
}

void AKRBlueprintProxy::StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	// Unlike at the start, there is no check for lightweight instances: the last one may have gone
	// while the player was looking, and the hover must still be ended.
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		Lightweights->BlueprintProxyStopHoveredForDismantle( this );
	}
}

// The const_cast is needed because the lookup stores the descriptor it finds. The text stays empty
// until there is one.
FText AKRBlueprintProxy::GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const
{
	// A player who has just joined may receive the proxy before the blueprint.
	const UKRBlueprintDescriptor* const Descriptor = const_cast<AKRBlueprintProxy*>( this )->GetBlueprintDescriptor();
	return Descriptor ? Descriptor->GetItemNameFromInstance() : FText::GetEmpty();
}

// Replaces the whole list and sets the link back from each building. The entries must not be null.
void AKRBlueprintProxy::AssignBuildables( const TArray<AKRBuildable*>& buildables )
{
	mBuildables = buildables;
	for( AKRBuildable* const Buildable : buildables )
	{
		Buildable->SetBlueprintProxy( this );
	}
}

int32 AKRBlueprintProxy::CollectBuildables( TArray<AKRBuildable*>& out_buildables ) const
{
	out_buildables.Append( mBuildables );
	return mBuildables.Num();
}

void AKRBlueprintProxy::UnregisterBuildable( AKRBuildable* buildable )
{
	mBuildables.Remove( buildable );
	// May destroy this proxy, so it comes last. When a building turns into a lightweight instance,
	// the instance has to be registered before the building is unregistered, or a proxy with no
	// other member would be gone in between.
	OnMemberRemoved();
}

void AKRBlueprintProxy::RegisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	// AddUnique makes a repeated registration harmless. If an index were listed twice, the
	// bookkeeping would no longer match the instances.
	FindOrAddLightweightIndiceEntry( buildableClass ).Indices.AddUnique( index );
	ForceNetUpdate();
}

void AKRBlueprintProxy::UnregisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	// A client's lists are the server's. Changing them here would put them out of step with what replication believes the client has.
	if( HasAuthority() )
	{
		FindOrAddLightweightIndiceEntry( buildableClass ).Indices.Remove( index );
		OnMemberRemoved();
	}
}

bool AKRBlueprintProxy::HasAnyLightweightInstances() const
{
	// Entries stay in the list after their last index is removed, so the length of the outer list
	// says nothing and the indices themselves are tested.
	return mLightweightClassAndIndices.ContainsByPredicate( []( const FBuildableClassLightweightIndices& entry ) { return !entry.Indices.IsEmpty(); } );
}

// The returned reference points into the array. Adding another class may move the array, so use
// the reference at once and do not keep it.
FBuildableClassLightweightIndices& AKRBlueprintProxy::FindOrAddLightweightIndiceEntry( TSubclassOf<AKRBuildable> buildableClass )
{
	for( FBuildableClassLightweightIndices& Entry : mLightweightClassAndIndices )
	{
		if( Entry.BuildableClass.Get() == buildableClass.Get() )
		{
			return Entry;
		}
	}
	FBuildableClassLightweightIndices& Entry = mLightweightClassAndIndices.AddDefaulted_GetRef();
	Entry.BuildableClass = buildableClass;
	return Entry;
}

void AKRBlueprintProxy::OnRep_LightweightIndices()
{
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		// Passes the complete lists, not just the change, together with the proxy they belong to.
		Lightweights->NotifyInstancesOfBlueprintProxy( mLightweightClassAndIndices, this );
	}
}

void AKRBlueprintProxy::OnMemberRemoved()
{
	// A client also loses buildings that are merely far away. His proxy goes when the server's does.
	if( HasAuthority() && mBuildables.IsEmpty() && !HasAnyLightweightInstances() )
	{
		Destroy();
	}
	ForceNetUpdate();
}
