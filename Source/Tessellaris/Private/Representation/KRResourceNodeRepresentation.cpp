/*
 * Shows a resource node, a fracking core or a cluster of nodes on the map and compass. Setup
 * copies the icon and location from the node, while occupation is asked of the node each time the
 * material is updated. Scale, text and the scanner ping effect are worked out from the distance or
 * time passed in and from the compass settings. Without a node, the stored mIsOccupied answers
 * instead.
 */
#include "Representation/KRResourceNodeRepresentation.h"

#include "Engine/Texture2D.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Representation/KRCompassMaterialSettings.h"
#include "Representation/KRCompassParameters.h"
#include "Resources/KRResourceNodeFrackingCore.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceNodeRepresentation )

UKRResourceNodeRepresentation::UKRResourceNodeRepresentation()
{
	mIsStatic = true;
	mShouldShowOnMap = true;
}

void UKRResourceNodeRepresentation::SetupActorRepresentation( AActor* realActor, bool isLocal, float lifeSpan )
{
	if( AKRResourceNodeBase* const Node = Cast<AKRResourceNodeBase>( realActor ) )
	{
		SetupResourceNodeRepresentation( Node );
	}
	// This has to come after the node setup, which sets mIsLocal to true and would otherwise
	// override the caller's choice.
	mIsLocal = isLocal;
}

// The node must not be null, as it is read without a check. Called directly, this leaves the
// representation local.
void UKRResourceNodeRepresentation::SetupResourceNodeRepresentation( AKRResourceNodeBase* resourceNode )
{
	mIsLocal = true;
	mResourceNode = resourceNode;
	mRepresentationTexture = UKRResourceDescriptor::GetCompasTexture( resourceNode->GetResourceClass() );
	mActorLocation = resourceNode->GetActorLocation();
	mFixedLocation = mActorLocation;
	mRepresentationType = ERepresentationType::RT_Resource;
}

// A fracking core counts as occupied once all its satellites are, so a core with one free
// satellite still shows as unclaimed.
bool UKRResourceNodeRepresentation::IsOccupied() const
{
	if( const AKRResourceNodeFrackingCore* const Core = Cast<AKRResourceNodeFrackingCore>( mResourceNode ) )
	{
		return Core->IsAllSatellitesOccupied();
	}
	return mResourceNode ? mResourceNode->IsOccupied() : mIsOccupied;
}

UMaterialInterface* UKRResourceNodeRepresentation::GetRepresentationCompassMaterial() const
{
	const UKRCompassMaterialSettings* const Settings = GetDefault<UKRCompassMaterialSettings>();
	// The cluster test comes first, so a cluster takes the cluster material whatever node it may
	// hold.
	if( mIsCluster )
	{
		return Settings->mClusterResourceCompassMaterial.LoadSynchronous();
	}
	const bool IsCore = Cast<AKRResourceNodeFrackingCore>( mResourceNode ) != nullptr;
	return ( IsCore ? Settings->mFrackingNodeCompassMaterial : Settings->mResourceCompassMaterial ).LoadSynchronous();
}

void UKRResourceNodeRepresentation::UpdateRepresentationCompassMaterial(
	UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const
{
	Super::UpdateRepresentationCompassMaterial( compassMaterialInstance, ownerPlayerController );
	// The material takes the flag as a scalar: 1 for claimed, 0 for free.
	compassMaterialInstance->SetScalarParameterValue( KRCompassParameters::IsClaimed, IsOccupied() ? 1.f : 0.f );
	if( const AKRResourceNodeFrackingCore* const Core = Cast<AKRResourceNodeFrackingCore>( mResourceNode ) )
	{
		constexpr float WellValueBias = 0.01f;

		int32 NumSatellites = 0;
		const int32 NumOccupied = Core->GetNumOccupiedSatellites( NumSatellites );
		// The casts keep the division from dropping the fraction, and a core without satellites
		// gets 0 rather than a division by zero.
		const float OccupiedShare = NumSatellites > 0 ? float( NumOccupied ) / float( NumSatellites ) : 0.f;
		compassMaterialInstance->SetScalarParameterValue( KRCompassParameters::WellSegments, float( NumSatellites ) );
		// The bias is added to every share: 2 of 4 satellites give 0.51, none gives 0.01 and all
		// give 1.01, so the value can pass 1.
		compassMaterialInstance->SetScalarParameterValue( KRCompassParameters::WellValue, OccupiedShare + WellValueBias );
	}
}

float UKRResourceNodeRepresentation::CalculateCompassRepresentationScale( APlayerController* ownerPlayerController, float distanceToPlayer ) const
{
	const UKRCompassMaterialSettings* const Settings = GetDefault<UKRCompassMaterialSettings>();
	const float MaxDistance = Settings->mResourceMaxCompassDistance;
	// Distances beyond the maximum keep the far scale. A maximum of 0 or less also gives the far
	// scale instead of dividing by it. With a maximum of 1000, a distance of 250 gives 0.25, a
	// quarter of the way from near to far scale.
	const float Alpha = MaxDistance > 0.f ? FMath::Clamp( distanceToPlayer / MaxDistance, 0.f, 1.f ) : 1.f;
	return FMath::Lerp( Settings->mResourceCompassDistanceNearScale, Settings->mResourceCompassDistanceFarScale, Alpha );
}

FText UKRResourceNodeRepresentation::GetDynamicCompassRepresentationText( APlayerController* ownerPlayerController, float distanceToPlayer ) const
{
	return FormatDistance( GetDefault<UKRCompassMaterialSettings>()->mResourceNodeDistanceToPlayerText, distanceToPlayer );
}

UMaterialInterface* UKRResourceNodeRepresentation::GetRepresentationCompassEffectMaterial() const
{
	return GetDefault<UKRCompassMaterialSettings>()->mResourceScannerPingEffectMaterial.LoadSynchronous();
}

FVector2f UKRResourceNodeRepresentation::GetRepresentationCompassEffectSize() const
{
	return GetDefault<UKRCompassMaterialSettings>()->mResourceScannerPingEffectImageSize;
}

bool UKRResourceNodeRepresentation::UpdateRepresentationCompassEffectMaterial(
	UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController, float distanceToPlayer, float totalTime )
{
	const UKRCompassMaterialSettings* const Settings = GetDefault<UKRCompassMaterialSettings>();
	// The lower limit keeps a loop time of 0 from causing a division by zero.
	const float NumLoops = totalTime / FMath::Max( Settings->mResourceScannerPingEffectLoopTime, 0.001f );
	// Only the fraction counts, so the effect restarts with each loop: with a loop time of 2, a
	// total time of 5 is 2.5 loops and gives 0.5.
	compassMaterialInstance->SetScalarParameterValue( KRCompassParameters::EffectAlpha, FMath::Frac( NumLoops ) );
	// True while the effect still has time left, the last moment included. The total time need not
	// be a multiple of the loop time, so the effect can end in mid-loop.
	return totalTime <= Settings->mResourceScannerPingEffectTotalTime;
}
