#include "Buildables/KRBuildableBlueprintDesigner.h"

#include "Components/BoxComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableBlueprintDesigner )

void AKRBuildableBlueprintDesigner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableBlueprintDesigner, mBuildables );
}

double AKRBuildableBlueprintDesigner::GetFloorHeight() const
{
	return mCollisionComponent ? mCollisionComponent->GetRelativeLocation().Z + mCollisionComponent->GetScaledBoxExtent().Z : 0.0;
}

bool AKRBuildableBlueprintDesigner::IsLocationInsideDesigner( const FVector& location ) const
{
	constexpr double Margin = 10.0;
	const FVector Extent = FVector( mDimensions ) * ( CellSize * 0.5 );
	const FVector FromCentre = GetActorTransform().InverseTransformPositionNoScale( location ) - FVector::UpVector * Extent.Z;
	return ( FromCentre.GetAbs() - Extent ).GetMax() <= Margin;
}
