/*
 * Describes an attachment point by a name, a tag and an editable offset, and turns that offset
 * into a transform.
 */
#pragma once

#include "UObject/Object.h"
#include "StaticMeshSocket.generated.h"

class UStaticMeshComponent;

/** A named attachment point on a mesh. */
UCLASS(EditInlineNew, MinimalAPI)
class ENGINE_API UStaticMeshSocket : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=StaticMeshSocket)
	FName SocketName;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=StaticMeshSocket)
	FVector RelativeLocation = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=StaticMeshSocket)
	FRotator RelativeRotation = FRotator::ZeroRotator;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=StaticMeshSocket)
	FVector RelativeScale = FVector::OneVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=StaticMeshSocket)
	FString Tag;

	/* The transform scales first, then rotates, then moves: with scale 2, no rotation and location
	   X=10, a point at X=1 lands at X=12. */
	FTransform GetLocalTransform() const { return FTransform(RelativeRotation, RelativeLocation, RelativeScale); }
	bool GetSocketTransform(FTransform& OutTransform, const UStaticMeshComponent* MeshComp) const;
};
