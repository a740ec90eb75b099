/*
 * Shows one skeletal mesh through a component that it owns, and carries the mesh to clients in a
 * replicated pointer, whose arrival there calls OnRep_ReplicatedMesh.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "SkeletalMeshActor.generated.h"

class USkeletalMesh;
class USkeletalMeshComponent;

/** An actor that shows one mesh with bones. */
UCLASS(Blueprintable)
class ENGINE_API ASkeletalMeshActor : public AActor
{
	GENERATED_BODY()

public:
	ASkeletalMeshActor(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	USkeletalMeshComponent* GetSkeletalMeshComponent() const { return SkeletalMeshComponent; }
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	/* Has to stay a UFUNCTION, because the ReplicatedUsing specifier below finds it by its name. */
	UFUNCTION()
	virtual void OnRep_ReplicatedMesh();

	/** The mesh that clients show. */
	UPROPERTY(Transient, ReplicatedUsing=OnRep_ReplicatedMesh)
	TObjectPtr<USkeletalMesh> ReplicatedMesh;

private:
	UPROPERTY(VisibleAnywhere, Category=SkeletalMeshActor)
	TObjectPtr<USkeletalMeshComponent> SkeletalMeshComponent;
};
