#pragma once

#include "Buildables/KRBuildable.h"
#include "Signs/KRSignInterface.h"
#include "KRBuildableSignBase.generated.h"

class AKRBuildableSignSupport;
class UKRColoredInstanceMeshProxy;

/** The base of signs. A sign's width lies along its X axis and its height along Z, and its face looks along Y. It owns the poles that it stands on. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSignBase : public AKRBuildable, public IKRSignInterface
{
	GENERATED_BODY()

public:
	AKRBuildableSignBase();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;

	// IKRSignInterface
	AKRBuildable* GetBuildable_Implementation() override { return this; }
	FVector2D GetGridSquareDimensions_Implementation() override { return FVector2D::ZeroVector; }
	FVector2D GetSignDimensions_Implementation() override { return FVector2D::ZeroVector; }
	TSubclassOf<UKRSignTypeDescriptor> GetSignTypeDescriptor_Implementation() override;
	FVector2D GetWorldDimensions_Implementation() override { return mWorldDimensions; }

	/** The poles that are dismantled with the sign. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_SignPoles )
	TArray<TObjectPtr<AKRBuildableSignSupport>> mSignPoles;

	UPROPERTY( VisibleAnywhere, Category = "Sign" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mMeshComponentProxy;

	/** The width and the height. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	FVector2D mWorldDimensions = FVector2D::ZeroVector;

	/** Where the sign's origin lies, seen from the top of its pole. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	FVector mPoleOffset = FVector::ZeroVector;

	/** The scale of the poles along X and Y. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	FVector2D mPoleScale = FVector2D( 1., 1. );

	/** The depth of the plane in which the sign lines up with a neighbouring sign. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	float mSignToSignOffset = 0.f;

private:
	UFUNCTION()
	void OnRep_SignPoles();
};
