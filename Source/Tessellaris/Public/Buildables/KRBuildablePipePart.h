#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildablePipePart.generated.h"

class UKRColoredInstanceMeshProxy;
class UKRPipeConnectionComponentBase;

/** A fixed piece of pipe with a snap connection. Like a support, it chooses its mesh by its length, which must be set before it begins play. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipePart : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildablePipePart();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	void SetSupportLength( float length ) { mLength = length; }

	UPROPERTY( SaveGame, Replicated )
	float mLength = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	bool mCanStack = false;

	/** The height that one stacked part adds. */
	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	float mStackHeight = 0.f;

	UPROPERTY( VisibleAnywhere, Category = "Support" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mSupportComponentDefaultMesh;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Support" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection0;

	/** Whether the part's hologram keeps a fixed height. */
	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	bool mUseStaticHeight = false;

protected:
	/** Lets a subclass place its connection once the part has begun play. */
	virtual void SetupConnectionComponent() {}

private:
	UPROPERTY( Replicated )
	TObjectPtr<UStaticMesh> mSupportMesh;
};
