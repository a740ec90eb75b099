#pragma once

#include "Resources/KREquipmentDescriptor.h"
#include "KRDecorationDescriptor.generated.h"

class AActor;
class UMaterialInstance;

/** Describes a decoration that is held in the hand and put on the ground. */
UCLASS()
class TESSELLARIS_API UKRDecorationDescriptor : public UKREquipmentDescriptor
{
	GENERATED_BODY()

public:
	// Where a mesh is not set, these return the default item mesh. They may have to load it, so they are for the game thread only.
	UFUNCTION( BlueprintPure, Category = "Descriptor|Decoration" )
	static UStaticMesh* GetGroundMesh( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Decoration" )
	static UStaticMesh* GetMesh1p( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Decoration" )
	static UStaticMesh* GetMesh3p( TSubclassOf<UKRItemDescriptor> inClass );

	UFUNCTION( BlueprintPure, Category = "Descriptor|Decoration" )
	static FVector GetGroundMeshScale( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Decoration" )
	static TArray<UMaterialInstance*> GetFirstPersonMaterialInstances( TSubclassOf<UKRItemDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Decoration" )
	static TSubclassOf<AActor> GetDecorationActorClass( TSubclassOf<UKRItemDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Decoration" )
	TObjectPtr<UStaticMesh> mGroundMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Decoration" )
	FVector mGroundMeshScale = FVector::OneVector;

	UPROPERTY( EditDefaultsOnly, Category = "Decoration" )
	TObjectPtr<UStaticMesh> mMesh1p;

	UPROPERTY( EditDefaultsOnly, Category = "Decoration" )
	TObjectPtr<UStaticMesh> mMesh3p;

	UPROPERTY( EditDefaultsOnly, Category = "Decoration" )
	TArray<TObjectPtr<UMaterialInstance>> mFirstPersonMaterials;

	UPROPERTY( EditDefaultsOnly, Category = "Decoration" )
	TSubclassOf<AActor> mDecorationActorClass;

private:
	static UStaticMesh* ReadMesh( const UClass* inClass, TObjectPtr<UStaticMesh> UKRDecorationDescriptor::* mesh, const TCHAR* accessor );
};
