#pragma once

#include "Components/SplineMeshComponent.h"
#include "EngineUtils.h"
#include "Factory/KRBuildEffectActor.h"
#include "Lightweights.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "SetValue.h"
#include "UObject/UnrealType.h"

/** Builds with a builder, so that the effects play. */
class FEffectFixture : public FBuildingFixture
{
public:
	/** Longer than any effect of the sample game takes. */
	static constexpr double EffectSeconds = 6.0;

	/** Returns an actor that the server's clients know too. */
	static AActor* GetBuilder(UWorld* World) { return AKRBuildableSubsystem::Get(World); }

	/** Builds a piece of Content/Buildables, such as "Pillar", with its recipe. */
	template<class T = AKRBuildable>
	static T* Build(UWorld* World, const FString& Name, const FVector& Location, const TFunction<void(std::type_identity_t<T>&)>& BeforeFinish = nullptr)
	{
		return SpawnBuilding<T>(World, *(TEXT("Buildables/Build_") + Name), Location,
			[&](T& Building)
			{
				Building.SetBuiltWithRecipe(LoadContentClass(TEXT("Buildables/Recipe_") + Name));
				Building.PlayBuildEffects(GetBuilder(World));
				if (BeforeFinish)
				{
					BeforeFinish(Building);
				}
			});
	}

	static FLightweightBuildableInstanceRef BuildLightweightWithEffect(UWorld* World, const FString& Name, const FVector& Location)
	{
		return BuildLightweight(World, Name, Location, [World](AKRBuildable& Building) { Building.PlayBuildEffects(GetBuilder(World)); });
	}

	static TArray<AKRBuildEffectActor*> GetEffectActors(UWorld* World)
	{
		TArray<AKRBuildEffectActor*> Actors;
		for (TActorIterator<AKRBuildEffectActor> It(World); It; ++It)
		{
			Actors.Add(*It);
		}
		return Actors;
	}

	/** Returns the proxies that a player sees: neither the slice plane nor the shadow copies. */
	template<class T = UStaticMeshComponent> static TArray<T*> GetProxies(const AActor* Effect)
	{
		TArray<T*> Proxies;
		Effect->GetComponents(Proxies);
		Proxies.RemoveAll([](const T* Proxy) { return Proxy->IsDefaultSubobject() || Proxy->bHiddenInGame; });
		return Proxies;
	}

	static UMaterialInstanceDynamic* GetInstance(const UMeshComponent* Mesh, int32 Slot = 0) { return Cast<UMaterialInstanceDynamic>(Mesh->GetMaterial(Slot)); }
	static float GetScalar(const UMeshComponent* Mesh, FName Name) { return GetInstance(Mesh)->K2_GetScalarParameterValue(Name); }

	template<class T = UMaterialInterface> static T* LoadAsset(const TCHAR* Path) { return LoadObject<T>(nullptr, Path); }
};
