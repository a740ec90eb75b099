#pragma once

#include "Components/ActorComponent.h"
#include "KRMaterialEffectComponent.generated.h"

class UKRMaterialEffectComponent;
class UMaterialInstanceDynamic;
class UMaterialInterface;
class UMeshComponent;

DECLARE_MULTICAST_DELEGATE( FMaterialEffectEvent );
DECLARE_MULTICAST_DELEGATE_OneParam( FMaterialEffectEnded, UKRMaterialEffectComponent* );

/** The materials that a mesh component showed before an effect replaced them. */
USTRUCT()
struct TESSELLARIS_API FCachedMaterialArray
{
	GENERATED_BODY()

	/** By slot. */
	UPROPERTY()
	TArray<TObjectPtr<UMaterialInterface>> MaterialInterfaces;

	/** The name of the mesh asset that the materials belong to; none if the component is neither a static nor a skeletal mesh. */
	FName MeshFName;
	TWeakObjectPtr<UMeshComponent> MeshComponent;

	/** The component's own override materials, by slot. The other slots showed the materials of the mesh asset. */
	UPROPERTY()
	TArray<TObjectPtr<UMaterialInterface>> OverrideMaterials;
};

/**
 * Shows one effect material on every slot of some meshes, and gives the meshes their own materials back when it ends.
 *
 * Registering activates the component, and its first tick starts it. It never ends by itself: content must call Stop when the duration is over.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRMaterialEffectComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UKRMaterialEffectComponent();

	// UActorComponent
	void Deactivate() override;
	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;

	UFUNCTION( BlueprintCallable, Category = "Material Effect" )
	void Start();
	/** Ends the effect. Deactivating a running effect and unregistering any effect do the same. */
	UFUNCTION( BlueprintCallable, Category = "Material Effect" )
	void Stop();
	bool IsRunning() const { return mIsRunning; }

	/** Chooses the meshes that the effect covers. Once materials have been replaced, it only logs a warning. */
	UFUNCTION( BlueprintCallable, Category = "Material Effect" )
	void SetMeshes( const TArray<UMeshComponent*>& meshes );
	UFUNCTION( BlueprintPure, Category = "Material Effect" )
	TArray<UMeshComponent*> GetMeshes() const { return mMeshes; }

	/** Gives the box around the registered meshes; a zero box at the origin if none counts. */
	UFUNCTION( BlueprintCallable, Category = "Material Effect" )
	void GetMeshesBounds( bool onlyVisible, bool onlyColliding, FVector& out_origin, FVector& out_boxExtent ) const;

	UFUNCTION( BlueprintCallable, Category = "Material Effect" )
	void SetMaterialScalarParameterValue( FName name, float value );

	/** The duration is in seconds. */
	UFUNCTION( BlueprintPure, Category = "Material Effect" )
	float GetDuration() const { return mDuration; }
	UFUNCTION( BlueprintCallable, Category = "Material Effect" )
	void SetDuration( float duration ) { mDuration = duration; }

	/** Returns the material that a slot showed before the effect; null if it is unknown, or if the component shows another mesh by now. */
	UMaterialInterface* GetCachedMaterialForComponent( const UMeshComponent* meshComponent, int32 index ) const;

	/** Gives the name of the component's static or skeletal mesh, or none. Returns whether there is one. */
	static bool TryGetFNameFromMeshComponent( const UMeshComponent* meshComponent, FName& out_name );

	FMaterialEffectEvent mOnStarted;
	/** These two are broadcast once, in this order, before the meshes get their materials back. */
	FMaterialEffectEvent mOnEnded;
	FMaterialEffectEnded mOnEndedWithComponent;

protected:
	void OnUnregister() override;

	UFUNCTION( BlueprintNativeEvent, Category = "Material Effect" )
	void OnUpdate( float deltaTime );
	/** Raised after each restoration of the materials, which is twice for an effect that destroys itself. */
	UFUNCTION( BlueprintNativeEvent, Category = "Material Effect" )
	void OnEnded();
	UFUNCTION( BlueprintNativeEvent, Category = "Material Effect" )
	void OnStarted();
	/** Raised before the materials are replaced. This is the last moment for SetMeshes. */
	UFUNCTION( BlueprintNativeEvent, Category = "Material Effect" )
	void PreStarted();

	void InitializeMaterials();
	void FinalizeMaterials();

	bool mHasEnded = false;

	UPROPERTY( Transient )
	TArray<UMeshComponent*> mMeshes;

	UPROPERTY( EditDefaultsOnly, Category = "Material Effect" )
	TObjectPtr<UMaterialInterface> mMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Material Effect" )
	float mDuration = 1.f;

	/** Whether a tick starts the effect if it is not running. */
	UPROPERTY( EditDefaultsOnly, Category = "Material Effect" )
	bool mAutoStart = true;

	bool mIsRunning = false;

	/** Whether the component destroys itself when the effect ends. */
	UPROPERTY( EditDefaultsOnly, Category = "Material Effect" )
	bool mAutoDestroy = true;

	/** One instance of mMaterial for each slot of each mesh. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Material Effect" )
	TArray<TObjectPtr<UMaterialInstanceDynamic>> mMids;

	/** As long as mMeshes, once the effect has started with a material. Skipped meshes leave empty entries at the end. */
	UPROPERTY( Transient )
	TArray<FCachedMaterialArray> mOverrideMaterials;

private:
	void ReplaceMaterials( UMeshComponent& mesh, FCachedMaterialArray& out_cache );
	void RestoreMeshes() const;
	void RestoreMaterials( UMeshComponent& mesh ) const;
	const FCachedMaterialArray* FindCachedMaterials( const UMeshComponent* mesh ) const;
	void WarnOfMissingMesh( const TCHAR* function ) const;
};
