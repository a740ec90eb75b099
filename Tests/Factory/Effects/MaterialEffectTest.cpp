/*
 * Tests an effect that lays one material over every slot of its meshes for a while and then gives
 * the meshes back as they were. SetUp configures the effect but does not register it, because
 * speed and meshes are fixed once it has started, which takes a registration and a tick. However
 * the effect ends, its listeners must hear of it exactly once, which NumEnds counts.
 */
#include "Components/WidgetComponent.h"
#include "EffectFixture.h"
#include "Engine/StaticMesh.h"
#include "Engine/Texture2D.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "Materials/Material.h"

/** An actor with a mesh of three slots, the last of them overridden, and an effect on it that has not been registered. */
class MaterialEffect : public FEffectFixture
{
public:
	void SetUp() override
	{
		Owner = Open()->SpawnActor<AActor>();
		UStaticMesh* const Asset = NewObject<UStaticMesh>();
		Asset->LocalBox = FBox(FVector(-10.0), FVector(10.0));
		for (int32 Slot = 0; Slot < 3; ++Slot)
		{
			Asset->StaticMaterials.AddDefaulted_GetRef().MaterialInterface = UMaterialInstanceDynamic::Create(nullptr, nullptr);
		}
		Mesh = UKRMaterialEffect_Build::CreateMeshCopy(*Owner, Asset, FTransform(FVector(100.0)));
		Mesh->SetMaterial(2, NewObject<UMaterial>());
		// Taken after the override, so this is what the mesh shows before the effect: two
		// materials of the asset and one of its own.
		OwnMaterials = Mesh->GetMaterials();

		Effect = NewObject<UKRMaterialEffect_Build>(Owner);
		SetValue(Effect, TEXT("mMaterial"), LoadAsset(TEXT("/Game/Effects/Looks.Mat_Dissolve")));
		Effect->SetMeshes({ Mesh });
		Effect->mOnEnded.AddLambda([this] { ++NumEnds; });
	}

	void RegisterAndTick()
	{
		Effect->RegisterComponent();
		Tick();
	}

	AActor* Owner = nullptr;
	UStaticMeshComponent* Mesh = nullptr;
	UKRMaterialEffect_Build* Effect = nullptr;
	TArray<UMaterialInterface*> OwnMaterials;
	int32 NumEnds = 0;
};

TEST_F(MaterialEffect, EverySlotShowsTheEffectUntilItEndsOnce)
{
	UTexture* const Normal = NewObject<UTexture2D>();
	GetInstance(Mesh)->SetTextureParameterValue(TEXT("N"), Normal);
	UWidgetComponent* const Widget = NewObject<UWidgetComponent>(Owner);
	// The null entry has to be logged and skipped, and the widget is hidden for as long as the
	// effect lasts.
	Effect->SetMeshes({ nullptr, Widget, Mesh });
	Effect->SetSpeed(3.f);
	const FLogLines Log;
	RegisterAndTick();
	// Both calls come after the start and must change nothing; an accepted empty list would drop
	// the mesh from the effect.
	Effect->SetSpeed(4.f);
	Effect->SetMeshes({});
	Effect->SetMaterialScalarParameterValue(TEXT("Progress"), 0.25f);

	EXPECT_EQ(Effect->GetSpeed(), 3.f);
	EXPECT_TRUE(Log.Contains(TEXT("InitializeMaterials. Mesh was null")) && Log.Contains(TEXT("cannot be called after PreStarted")));
	EXPECT_FALSE(Widget->IsVisible());
	for (int32 Slot = 0; Slot < 3; ++Slot)
	{
		UTexture* Texture = nullptr;
		GetInstance(Mesh, Slot)->GetTextureParameterValue(TEXT("Normal"), Texture);
		// The texture was set as N on slot 0 alone, yet every slot has to show it as Normal.
		EXPECT_EQ(Texture, Normal);
		EXPECT_EQ(GetInstance(Mesh, Slot)->Parent, LoadAsset(TEXT("/Game/Effects/Looks.Mat_Dissolve")));
		EXPECT_EQ(GetInstance(Mesh, Slot)->K2_GetScalarParameterValue(TEXT("Progress")), 0.25f);
		EXPECT_EQ(Effect->GetCachedMaterialForComponent(Mesh, Slot), OwnMaterials[Slot]);
	}
	EXPECT_FALSE(Effect->GetCachedMaterialForComponent(Mesh, 3));

	Effect->Deactivate();
	EXPECT_EQ(Mesh->GetMaterials(), OwnMaterials);
	// An override with the asset's own material would look the same now but would hide a later
	// change of the asset.
	EXPECT_FALSE(Mesh->OverrideMaterials[0]) << "only the last slot was overridden";
	EXPECT_TRUE(Widget->IsVisible());
	EXPECT_EQ(NumEnds, 1);
	EXPECT_FALSE(IsValid(Effect));
}

TEST_F(MaterialEffect, AMeshThatWasSwappedGetsTheMaterialsOfItsNewAsset)
{
	RegisterAndTick();
	UStaticMesh* const Pillar = LoadAsset<UStaticMesh>(TEXT("/Game/Buildables/SM_Pillar.SM_Pillar"));
	Mesh->SetStaticMesh(Pillar);
	// The saved materials belong to the old asset and must be dropped, or the stop would put them
	// on the pillar.
	EXPECT_FALSE(Effect->GetCachedMaterialForComponent(Mesh, 0));
	Effect->Stop();
	EXPECT_EQ(Mesh->GetMaterial(0), Pillar->GetMaterial(0));
}

TEST_F(MaterialEffect, AnEffectWithoutAMaterialLeavesTheMeshesAlone)
{
	SetValue(Effect, TEXT("mMaterial"), nullptr);
	const FLogLines Log;
	RegisterAndTick();
	Effect->Stop();
	EXPECT_TRUE(Log.Contains(TEXT("No material set.")));
	EXPECT_EQ(Mesh->GetMaterials(), OwnMaterials);
	EXPECT_EQ(NumEnds, 1);
}

TEST_F(MaterialEffect, AnEffectThatNeverStartedLeavesTheMeshesAlone)
{
	Effect->RegisterComponent();
	// No tick lies between the two calls, so the effect ends before it has started.
	Effect->UnregisterComponent();
	EXPECT_EQ(Mesh->GetMaterials(), OwnMaterials);
	EXPECT_EQ(NumEnds, 1);
}

TEST_F(MaterialEffect, AnEffectEndsWithItsActor)
{
	RegisterAndTick();
	Owner->Destroy();
	EXPECT_EQ(NumEnds, 1);
}

TEST_F(MaterialEffect, TheBoundsCoverOnlyTheMeshesThatCount)
{
	FVector Origin, Extent;
	Effect->GetMeshesBounds(true, false, Origin, Extent);
	EXPECT_TRUE(Origin == FVector(100.0) && Extent == FVector(10.0));
	Effect->GetMeshesBounds(false, true, Origin, Extent);
	// The outputs still hold 100 and 10 from the first call, so zeros prove that they are written
	// even when no mesh counts.
	EXPECT_TRUE(Origin.IsZero() && Extent.IsZero());
}
