#pragma once

#include "Buildables/KRBuildablePoleBase.h"
#include "Pipes/KRPipeAttachmentSnapTargetInterface.h"
#include "KRBuildablePipelineSupport.generated.h"

class UKRColoredInstanceMeshProxy;
class UKRPipeConnectionComponentBase;

/** A post whose top carries a point that pipes snap to. Set its length and angle before it begins play. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipelineSupport : public AKRBuildablePoleBase,
													public IKRPipeAttachmentSnapTargetInterface,
													public IKRPipeHyperAttachmentSnapTargetInterface
{
	GENERATED_BODY()

public:
	/** The name of the mesh component, also that of a pipe part. */
	static const FName SupportMeshName;

	AKRBuildablePipelineSupport();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override;

	/** Returns the class that tells which kind of pipe the support carries. */
	UFUNCTION( BlueprintNativeEvent, Category = "Support" )
	UClass* GetConnectionType();

	void SetSupportLength( float length ) { mLength = length; }
	void SetVerticalAngle( float angle ) { mVerticalAngle = angle; }

	/** The height of the top above the base. */
	UPROPERTY( SaveGame, Replicated )
	float mLength = 200.f;

	/** The pitch of the snap point, in degrees. */
	UPROPERTY( SaveGame, Replicated )
	float mVerticalAngle = 0.f;

	/** The post. It is destroyed if the class is drawn through instances. */
	UPROPERTY( VisibleAnywhere, Category = "Support" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mSupportComponentDefaultMesh;

	/** The snap point at the top. If the class sets none, its first pipe connection is taken. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Support" )
	TObjectPtr<UKRPipeConnectionComponentBase> mSnapOnly0;

	/** Whether the support's hologram keeps a fixed height. */
	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	bool mUseStaticHeight = false;

protected:
	/** Moves the top to the support's length, and tilts it. */
	virtual void SetupConnectionComponent();

private:
	void FindLengthComponent();
	void ReplaceMeshByInstance();

	UPROPERTY()
	FInstanceData mSupportInstanceData;

	/** The component that is moved to the top, and its relative height before that. */
	UPROPERTY()
	TObjectPtr<USceneComponent> mSupportLengthComponent;
	float mSupportLengthComponentBaseZ = 0.f;

	/** The descriptor's mesh that is closest to the length. */
	UPROPERTY( Replicated )
	TObjectPtr<UStaticMesh> mSupportMesh;
};
