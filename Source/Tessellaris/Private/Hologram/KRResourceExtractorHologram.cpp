/*
 * Places a building that extracts a resource, either by snapping to a free resource near the aim
 * or by taking the place of an extractor of the same type. Snapping and upgrading both store the
 * resource in one replicated property, which the checks and the construction read later. The class
 * defaults of the building decide which resources suit it. When an upgrade is built, the resource
 * passes from the old extractor to the new one.
 */
#include "Hologram/KRResourceExtractorHologram.h"

#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRResourceDeposit.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceExtractorHologram )

// This is the radius of the search around the aim, and also the greatest distance across the
// ground that is accepted after a construct message.
static constexpr float ResourceSnapRadius = 200.f;

AKRResourceExtractorHologram::AKRResourceExtractorHologram()
{
	mUseBuildClearanceOverlapSnapp = false;
	mNeedsValidFloor = false;
}

void AKRResourceExtractorHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceExtractorHologram, mSnappedExtractableResource );
	DOREPLIFETIME( AKRResourceExtractorHologram, mUpgradeTarget );
}

void AKRResourceExtractorHologram::BeginPlay()
{
	Super::BeginPlay();
	// This is null if the building is no extractor. Then no resource is free or allowed, and
	// nothing can be upgraded.
	mDefaultExtractor = Cast<AKRBuildableResourceExtractorBase>( mBuildClass.GetDefaultObject() );
}

// --- Resources ---

bool AKRResourceExtractorHologram::CanOccupyResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
{
	return mDefaultExtractor && mDefaultExtractor->CanOccupyResource( resource );
}

bool AKRResourceExtractorHologram::IsAllowedOnResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
{
	return mDefaultExtractor && mDefaultExtractor->IsAllowedOnResource( resource );
}

bool AKRResourceExtractorHologram::IsFreeResource( AActor* actor ) const
{
	return Cast<IKRExtractableResourceInterface>( actor ) && CanOccupyResource( actor );
}

IKRExtractableResourceInterface* AKRResourceExtractorHologram::GetSnappedResource() const
{
	return IsValid( mSnappedExtractableResource.GetObject() ) ? mSnappedExtractableResource.GetInterface() : nullptr;
}

// --- Placement ---

bool AKRResourceExtractorHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// An existing extractor counts as a valid target even where the base class would refuse the
	// hit, otherwise it could not be aimed at for an upgrade.
	return AsUpgradeCandidate( hitResult.GetActor() ) || Super::IsValidHitResult( hitResult );
}

void AKRResourceExtractorHologram::TrySnapToExtractableResource( const FHitResult& hitResult, FVector& location )
{
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByObjectType( Overlaps, hitResult.Location, FQuat::Identity, FCollisionObjectQueryParams::DefaultObjectQueryParam,
		FCollisionShape::MakeSphere( ResourceSnapRadius ) );

	AActor* Nearest = nullptr;
	float NearestDistance = MAX_flt;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AActor* const Actor = Overlap.GetActor();
		if( !IsFreeResource( Actor ) )
		{
			continue;
		}
		// The distance is measured to where the building would stand, not to the origin of the
		// resource. IsFreeResource has already proved that the cast succeeds.
		const FVector Place = Cast<IKRExtractableResourceInterface>( Actor )->GetPlacementLocation( hitResult.Location );
		const float Distance = static_cast<float>( FVector::DistSquared( Place, hitResult.Location ) );
		if( Distance < NearestDistance )
		{
			Nearest = Actor;
			NearestDistance = Distance;
		}
	}
	// If nothing was found, this clears the snapped resource, and TrySnapToActor returns false.
	mSnappedExtractableResource = Nearest;
}

bool AKRResourceExtractorHologram::TrySnapToActor( const FHitResult& hitResult )
{
	mSnappedExtractableResource = nullptr;
	FVector Location = hitResult.Location;
	TrySnapToExtractableResource( hitResult, Location );
	if( !GetSnappedResource() )
	{
		return false;
	}

	Location = GetSnappedResource()->GetPlacementLocation( Location );
	FRotator Rotation( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 );
	AdjustForGround( Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
	return true;
}

void AKRResourceExtractorHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	SetActorLocationAndRotation( hitResult.Location, FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ) );
}

bool AKRResourceExtractorHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// An upgrade has nothing left to place, so a press completes it at once and a release does
	// not.
	return mUpgradeTarget ? !isInputFromARelease : Super::DoMultiStepPlacement( isInputFromARelease );
}

// --- Upgrades ---

AActor* AKRResourceExtractorHologram::GetUpgradedActor() const { return mUpgradeTarget; }

AKRBuildableResourceExtractorBase* AKRResourceExtractorHologram::AsUpgradeCandidate( AActor* actor ) const
{
	AKRBuildableResourceExtractorBase* const Extractor = mDefaultExtractor && CanReplace( actor ) ? Cast<AKRBuildableResourceExtractorBase>( actor ) : nullptr;
	// The type names must match, so an extractor replaces only its own kind. A non-null Extractor
	// implies that mDefaultExtractor is set, so it can be dereferenced here.
	return Extractor && Extractor->GetExtractorTypeName() == mDefaultExtractor->GetExtractorTypeName() ? Extractor : nullptr;
}

// Makes the actor the upgrade target and takes over its resource and its exact transform. The old
// target is cleared first, so a refused actor leaves none behind.
bool AKRResourceExtractorHologram::SetUpgradeTarget( AActor* actor )
{
	mUpgradeTarget = nullptr;
	AKRBuildableResourceExtractorBase* const Extractor = AsUpgradeCandidate( actor );
	UObject* const Resource = Extractor ? Cast<UObject>( Extractor->GetExtractableResource() ) : nullptr;
	// This asks whether the resource is allowed, not whether it can be occupied, because the
	// extractor to be replaced still holds it.
	if( !Resource || !IsAllowedOnResource( Resource ) )
	{
		return false;
	}

	mUpgradeTarget = Extractor;
	mSnappedExtractableResource = Resource;
	SetActorTransform( Extractor->GetActorTransform() );
	return true;
}

// --- Checks and construction ---

void AKRResourceExtractorHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	// Only the way across the ground counts, because legs raise the building above its resource.
	const IKRExtractableResourceInterface* const Resource = GetSnappedResource();
	if( Resource && FVector::Dist2D( Resource->GetPlacementLocation( GetActorLocation() ), GetActorLocation() ) > ResourceSnapRadius )
	{
		// A resource 150 away across the ground is kept at whatever height the building stands,
		// and one 250 away is dropped. CheckResourcesAvailable then finds none and adds the
		// reason.
		mSnappedExtractableResource = nullptr;
	}
}

void AKRResourceExtractorHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// In an upgrade the resource is held by the target itself, so the check would wrongly report
	// it as occupied.
	if( !mUpgradeTarget )
	{
		CheckResourcesAvailable();
	}
}

// Adds the reason why the snapped resource cannot be used. Whatever does not return early ends at
// the general reason that a resource is needed.
void AKRResourceExtractorHologram::CheckResourcesAvailable()
{
	if( const IKRExtractableResourceInterface* const Resource = GetSnappedResource() )
	{
		if( Resource->IsOccupied() )
		{
			AddConstructDisqualifier( UKRCDResourceNodeIsOccuped::StaticClass() );
		}
		if( Resource->CanPlaceResourceExtractor() )
		{
			// A client can name a resource that the building would never have snapped to.
			if( Resource->IsOccupied() || CanOccupyResource( mSnappedExtractableResource ) )
			{
				// An occupied resource has already got its reason above, so it must not also get
				// the one for a missing resource.
				return;
			}
		}
		else if( mSnappedExtractableResource.GetObject()->IsA<AKRResourceDeposit>() )
		{
			AddConstructDisqualifier( UKRCDResourceDeposit::StaticClass() );
			return;
		}
	}

	// The reason that the building names for itself goes before the general one.
	UClass* const OwnReason = mDefaultExtractor ? mDefaultExtractor->GetMustPlaceOnResourceDisqualifier().Get() : nullptr;
	AddConstructDisqualifier( OwnReason ? OwnReason : UKRCDNeedsResourceNode::StaticClass() );
}

void AKRResourceExtractorHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	AKRBuildableResourceExtractorBase* const Extractor = Cast<AKRBuildableResourceExtractorBase>( inBuildable );
	if( !Extractor )
	{
		return;
	}
	TScriptInterface<IKRExtractableResourceInterface> Resource = mSnappedExtractableResource;
	if( mUpgradeTarget )
	{
		Resource = Cast<UObject>( mUpgradeTarget->GetExtractableResource() );
		// The resource has to be read before this call, which separates the old extractor from it.
		// The new extractor takes it only afterwards, so the two never hold it together.
		mUpgradeTarget->DisconnectExtractableResource();
	}
	Extractor->SetExtractableResource( Resource );
}
