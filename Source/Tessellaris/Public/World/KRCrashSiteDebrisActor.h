/*
 * Gives a piece of wreckage its mesh, its place in saves and its reaction to player distance. The
 * piece and its crash site can name each other through soft pointers set on placed instances, so
 * neither keeps the other loaded.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRCrashSiteDebrisActor.generated.h"

class AKRCrashSiteDebris;
class UStaticMeshComponent;

/** One piece of wreckage of a crash site. Its effects and sounds run while a player is near. */
UCLASS()
class TESSELLARIS_API AKRCrashSiteDebrisActor : public AActor, public IKRSignificanceInterface, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRCrashSiteDebrisActor();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	/* In Unreal units: 10000 is 100 metres at the default scale of one centimetre per unit. */
	float GetSignificanceRange() override { return 10000.f; }

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintPure, Category = "Crash Site" )
	UStaticMeshComponent* GetMeshComponent() const { return mMesh; }

protected:
	/* Resolves to null while the crash site is not loaded, so check the result before use. */
	UPROPERTY( EditInstanceOnly, Category = "Crash Site" )
	TSoftObjectPtr<AKRCrashSiteDebris> mOwnerCrashSiteDebris;

	UPROPERTY( VisibleAnywhere, Category = "Crash Site" )
	TObjectPtr<UStaticMeshComponent> mMesh;
};
