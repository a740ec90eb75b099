/*
 * Checks that a machine's status lamp is drawn with the floats that belong to its production
 * status. The first tests run machines into a status and read the lamp through Shown, which looks
 * at the shared instance or at the lamp's own data. Others cover the older component, which writes
 * the colour into dynamic materials on the main meshes, and the instance manager on its own, which
 * keeps a separate list for each status and is compared with a simple model through random
 * changes.
 */
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRHologram.h"
#include "Progression/KRRecipe.h"
#include "Machines.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Rendering/KRProductionIndicatorComponent.h"
#include "Rendering/KRProductionIndicatorInstanceComponent.h"
#include "Rendering/KRProductionIndicatorInstanceManager.h"
#include "SeedOf.h"

class Indicators : public FBuildingFixture
{
protected:
	/** The pattern and the colour of the sample lamp for each status. */
	const TArray<float> Producing = { 0.f, 0.f, 1.f, 0.f };
	// These values are exact in binary, so the tests can compare whole arrays for equality without
	// a tolerance.
	const TArray<float> Overclocked = { 0.f, 0.25f, 0.5f, 1.f };
	const TArray<float> Standby = { 1.f, 1.f, 1.f, 0.f };
	const TArray<float> Error = { 2.f, 1.f, 0.f, 0.f };

	static UKRProductionIndicatorInstanceComponent* LampOf(const AActor* Machine)
	{
		return Machine->FindComponentByClass<UKRProductionIndicatorInstanceComponent>();
	}

	/** Returns the floats that a machine's lamp is drawn with: those of its shared instance, or else its own. */
	static TArray<float> Shown(const AActor* Machine)
	{
		const UKRProductionIndicatorInstanceComponent* const Lamp = LampOf(Machine);
		if (!Lamp->IsInstanced())
		{
			return Lamp->CustomPrimitiveData;
		}
		// An instance has four floats in the flat array, so handle 2 covers floats 8 to 11. They
		// are copied, and the result stays valid when the list changes later.
		return TArray<float>(&Lamp->mInstanceManager->GetInstanceComponent()->PerInstanceSMCustomData[Lamp->mInstanceHandle.HandleID * 4], 4);
	}

	// The recipe decides which status the roller settles in: none gives Error, a recipe without
	// input gives Standby, and a recipe followed by Feed gives Producing.
	static AKRBuildableManufacturer* SpawnRoller(UWorld* World, const TCHAR* Recipe, const FVector& Location = FVector::ZeroVector)
	{
		return SpawnMachine(World, TEXT("Build_Roller"), Recipe, Location);
	}

	static void Feed(AKRBuildableManufacturer* Roller)
	{
		Roller->GetInputInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Items/Desc_TinOre"))));
	}

	// The result is null while slot 0 holds a plain material, so it also tells whether a dynamic
	// one has been made.
	static UMaterialInstanceDynamic* MaterialOf(const UMeshComponent* Mesh) { return Cast<UMaterialInstanceDynamic>(Mesh->GetMaterial(0)); }
};

TEST_F(Indicators, EachMachineShowsItsOwnStatusOnTheServerAndOnAClient)
{
	FTestWorld& Server = Open();
	SpawnRoller(Server, nullptr, FVector(0, 0, 0));
	SpawnRoller(Server, TEXT("Recipe_RolledTinPlate"), FVector(1000, 0, 0));
	Feed(SpawnRoller(Server, TEXT("Recipe_RolledTinPlate"), FVector(2000, 0, 0)));
	FTestWorld& Client = OpenClient(Server);
	// Leaves time for the fed roller to start and for the client to receive the machines and their
	// status.
	Advance(5.0);

	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		// The client has its own copies of the machines, so they are found by place instead of by
		// the server's pointers.
		const AKRBuildable* const First = FindBuildingAt(World, FVector(0, 0, 0));
		ASSERT_TRUE(First && LampOf(First)->IsInstanced());
		EXPECT_EQ(Shown(First), Error);
		EXPECT_EQ(Shown(FindBuildingAt(World, FVector(1000, 0, 0))), Standby);
		EXPECT_EQ(Shown(FindBuildingAt(World, FVector(2000, 0, 0))), Producing);
		EXPECT_EQ(LampOf(First)->mInstanceManager->GetInstanceComponent()->InstanceEndCullDistance, 150000);
	}
}

TEST_F(Indicators, ALampKeepsItsStatusThroughPaintAndThroughLosingItsInstance)
{
	AKRBuildableManufacturer* const Roller = SpawnRoller(Open(), nullptr);
	UKRProductionIndicatorInstanceComponent* const Lamp = LampOf(Roller);
	EXPECT_EQ(Shown(Roller), Error);

	// The status arrives while the lamp has no instance. It must be kept in the lamp's own data
	// and carried into the new instance below.
	Lamp->SetInstanced(false);
	Lamp->OnProductionStatusChanged(EProductionStatus::IS_PRODUCING_WITH_CRYSTAL);
	EXPECT_EQ(Shown(Roller), Overclocked);

	Lamp->SetInstanced(true);
	FFactoryCustomizationData Paint;
	Paint.SwatchDesc = LoadContentClass(TEXT("Customization/Swatch_Slot3"));
	Roller->SetCustomizationData_Native(Paint);
	// Repainting the list after the swatch change must not overwrite the status floats with
	// building colours.
	Lamp->mInstanceManager->UpdateMaterialColors();
	ASSERT_TRUE(Lamp->IsInstanced());
	EXPECT_EQ(Shown(Roller), Overclocked);

	// IS_MAX is the end marker of the enum, not a status, and must give zeros instead of keeping
	// the last look.
	Lamp->SetVisuals(EProductionStatus::IS_MAX);
	EXPECT_EQ(Shown(Roller), TArray<float>({ 0.f, 0.f, 0.f, 0.f }));
}

TEST_F(Indicators, TheOlderComponentPaintsTheMainMeshesWhenTheStatusChanges)
{
	AKRBuildableManufacturer* const Roller = SpawnRoller(Open(), TEXT("Recipe_RolledTinPlate"));
	UMeshComponent* const Mesh = Roller->GetMainMeshes()[0];
	// The mesh has to be movable, since the engine refuses to swap the static mesh of a static
	// component during play.
	CastChecked<UStaticMeshComponent>(Mesh)->SetMobility(EComponentMobility::Movable);
	CastChecked<UStaticMeshComponent>(Mesh)->SetStaticMesh(LampOf(Roller)->GetStaticMesh());
	// Capturing starts before registration, so that the message logged on the way is counted.
	const FLogLines Log(TEXT("LogTemp"));
	UKRProductionIndicatorComponent* const Indicator = NewObject<UKRProductionIndicatorComponent>(Roller);
	Indicator->RegisterComponent();
	EXPECT_EQ(Log.Count(*FString::Printf(TEXT("[%s]Legacy indicator implemented"), *Roller->GetName())), 1);

	// Fetches the material at each call, so the colour is right even if the component has replaced
	// the material since.
	const auto Color = [Mesh] { return MaterialOf(Mesh)->K2_GetVectorParameterValue(TEXT("ProductionIndicator")); };
	Advance(1.0);
	ASSERT_NE(MaterialOf(Mesh), nullptr);
	EXPECT_EQ(Color(), FLinearColor(1, 1, 0));
	EXPECT_EQ(MaterialOf(Mesh)->K2_GetScalarParameterValue(TEXT("Light_HasPower")), 1.f);

	Feed(Roller);
	Advance(5.0);
	EXPECT_EQ(Color(), FLinearColor(0, 1, 0));

	// White is written behind the component's back. It survives a tick because the status is
	// unchanged, and only the reset makes the next tick paint again.
	MaterialOf(Mesh)->SetVectorParameterValue(TEXT("ProductionIndicator"), FLinearColor::White);
	Tick();
	EXPECT_EQ(Color(), FLinearColor::White);
	Indicator->ResetIndicatorStatus();
	Tick();
	EXPECT_EQ(Color(), FLinearColor(0, 1, 0));
}

TEST_F(Indicators, TheOlderComponentDoesNotTickInAHologram)
{
	AActor* const Hologram = AKRHologram::SpawnHologramFromRecipe(
		LoadContentClass(TEXT("Machines/Recipe_Smelter")), Open()->SpawnActor<AActor>(), FVector::ZeroVector);
	UKRProductionIndicatorComponent* const Indicator = NewObject<UKRProductionIndicatorComponent>(Hologram);
	Indicator->RegisterComponent();
	Tick();
	EXPECT_FALSE(Indicator->IsComponentTickEnabled());
}

TEST_F(Indicators, TheManagersHandlesFollowTheirLightsThroughRandomChanges)
{
	UKRProductionIndicatorInstanceManager* const Manager = NewObject<UKRProductionIndicatorInstanceManager>(Open()->SpawnActor<AActor>());
	Manager->RegisterComponent();
	UKRProductionIndicatorInstanceManager::InstanceHandle Handles[12];
	// No list exists before SetupInstanceLists, so the handle must stay empty, and it can be used
	// again later.
	Manager->AddInstance(FTransform::Identity, Handles[0], EProductionStatus::IS_ERROR);
	EXPECT_FALSE(Handles[0].IsInstanced());

	Manager->SetupInstanceLists(LoadObject<UStaticMesh>(nullptr, TEXT("/Game/Rendering/SM_StatusLamp.SM_StatusLamp")));
	const UHierarchicalInstancedStaticMeshComponent* const Waiting = Manager->GetInstanceComponent(EProductionStatus::IS_STANDBY);
	EXPECT_EQ(MaterialOf(Waiting)->K2_GetVectorParameterValue(TEXT("Emissive Color")), FLinearColor(1, 1, 0));
	EXPECT_EQ(Waiting->InstanceStartCullDistance, 140000);
	EXPECT_EQ(Waiting->InstanceEndCullDistance, 150000);

	struct FLight
	{
		EProductionStatus Status;
		FVector Location;
	};
	// Holds what the manager should contain, keyed by the index of the handle.
	TMap<int32, FLight> Model;
	FRandomStream Random(SeedOf(3));
	for (int32 Step = 1; Step <= 600; ++Step)
	{
		const int32 Index = Random.RandRange(0, 11);
		// The step serves as X, so no two lights share a place and a handle that slipped to
		// another light's instance fails the location check.
		const FLight Light = { EProductionStatus(Random.RandRange(0, 4)), FVector(Step, 0, 0) };
		// Happens at steps 250 and 500. The handles are not reset here, so AddInstance must accept
		// them again after a clear.
		if (Step % 250 == 0)
		{
			Manager->ClearInstances();
			Model.Reset();
		}
		else if (!Model.Contains(Index))
		{
			Manager->AddInstance(FTransform(Light.Location), Handles[Index], Light.Status);
			Model.Add(Index, Light);
		}
		else if (Random.RandRange(0, 2) == 0)
		{
			Manager->RemoveInstance(Handles[Index]);
			Model.Remove(Index);
		}
		else
		{
			Manager->MoveInstance(FTransform(Light.Location), Handles[Index], Light.Status);
			// A move within the same status leaves the light where it was; only a change of status
			// takes the new place. A light added at step 40 and moved at step 90 stays at X 40 if
			// its status is the same, and otherwise goes to 90.
			Model[Index] = Model[Index].Status == Light.Status ? Model[Index] : Light;
		}

		int32 NumInstances = 0;
		for (int32 Status = 0; Status < int32(EProductionStatus::IS_MAX); ++Status)
		{
			// The sum over the lists shows an instance that stayed in its old list after a change
			// of status.
			NumInstances += Manager->GetInstanceComponent(EProductionStatus(Status))->GetInstanceCount();
		}
		ASSERT_EQ(NumInstances, Model.Num());
		for (const TPair<int32, FLight>& Expected : Model)
		{
			FTransform Transform;
			// A handle is an index into the list of its own status, so the model's status must
			// pick the component first.
			ASSERT_TRUE(Manager->GetInstanceComponent(Expected.Value.Status)->GetInstanceTransform(Handles[Expected.Key].HandleID, Transform));
			ASSERT_EQ(Transform.GetLocation(), Expected.Value.Location);
		}
	}
}
