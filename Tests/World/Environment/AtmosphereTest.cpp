// Biomes, atmosphere volumes, and what becomes of them in the fog, the air and the light of a level.

#include "Atmosphere/BiomeHelpers.h"
#include "Atmosphere/KRAtmosphereUpdater.h"
#include "Atmosphere/KRAtmosphereVolume.h"
#include "Atmosphere/KRBiome.h"
#include "Atmosphere/KRCollectionParamUniformFloat.h"
#include "Atmosphere/KRExponentialFogSettings.h"
#include "Atmosphere/KRSkyAtmosphereSettings.h"
#include "Atmosphere/KRSkySphere.h"
#include "Buildings.h"
#include "Components/ExponentialHeightFogComponent.h"
#include "Components/LightComponent.h"
#include "Components/SkyAtmosphereComponent.h"
#include "Engine/DirectionalLight.h"
#include "Engine/ExponentialHeightFog.h"
#include "Engine/LocalPlayer.h"
#include "FindActor.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRWorldSettings.h"
#include "LocalPlayer.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Math/RandomStream.h"
#include "Misc/CoreDelegates.h"
#include "Particles/ParticleSystemComponent.h"
#include "Save/KRCustomVersions.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "SetValue.h"
#include "UObject/StrongObjectPtr.h"
#include "World/KRTimeSubsystem.h"
#include "SeedOf.h"

namespace
{
	// Volumes are spawned and the hour is set through these helpers, and the results are read back
	// from the fog, air and light components in the given world, so the tests check what a level
	// would show and not what the updater holds inside.
	class Atmosphere : public FBuildingFixture
	{
	protected:
		static UKRAtmosphereUpdater& GetUpdater() { return *UKRAtmosphereUpdater::AtmosphereUpdaterStatic; }
		static const UExponentialHeightFogComponent& FogOf(UWorld* World) { return *FindActor<AExponentialHeightFog>(World)->GetComponent(); }
		static const USkyAtmosphereComponent& AirOf(UWorld* World) { return *FindActor<ASkyAtmosphere>(World)->GetComponent(); }
		static float GetSunIntensity(UWorld* World) { return FindActor<ADirectionalLight>(World, TEXT("Sun"))->GetLightComponent()->Intensity; }
		static void SetHour(UWorld* World, float Hour) { AKRTimeOfDaySubsystem::Get(World)->SetDaySeconds(Hour * 3600.f); }

		/** Lets the local player look from a place, and updates the atmosphere for it. */
		static void LookFrom(FTestWorld& World, const FVector& ViewPoint)
		{
			// The view point has to be in place before the tick that uses it. This needs a local
			// player in the game instance, so a standalone world must call AddLocalPlayer first.
			World.GetGameInstance()->GetFirstGamePlayer()->LastViewLocation = ViewPoint;
			GetUpdater().Tick(0.f);
		}

		static AKRAtmosphereVolume* SpawnVolume(
			UWorld* World, const FVector& Center, const FVector& Extent, float Priority, float BlendDistance, UKRBiome* Biome)
		{
			// The scale counts on a volume that reaches 100 units from its centre at scale 1, so
			// Extent is a half size: 2500 becomes a scale of 25.
			AKRAtmosphereVolume* const Volume = World->SpawnActor<AKRAtmosphereVolume>(
				AKRAtmosphereVolume::StaticClass(), FTransform(FQuat::Identity, Center, Extent / 100.0), FActorSpawnParameters());
			SetValue(Volume, TEXT("mPriority"), Priority);
			SetValue(Volume, TEXT("mBlendDistance"), BlendDistance);
			SetValue<TObjectPtr<UKRBiome>>(Volume, TEXT("mBiome"), Biome);
			Volume->ReregisterAllComponents(); // It takes its place in the lists by its new priority.
			return Volume;
		}

		/** A value that runs evenly from one end of the day to the other. */
		static void SetRamp(FRuntimeFloatCurve& Curve, float AtMidnight, float AtNextMidnight)
		{
			// Keys lie at hours 0 and 24 with a straight line between them, so a ramp from 0.2 to
			// 0.8 gives 0.5 at hour 12. Equal ends make a constant.
			Curve.EditorCurveData.SetKeys({ FRichCurveKey(0.f, AtMidnight), FRichCurveKey(24.f, AtNextMidnight) });
		}
	};
}

// Compares the updater with a second, simpler calculation of the same blend, for random volumes,
// hours and view points.
TEST_F(Atmosphere, AViewPointAmongVolumesSeesAPlainBlend)
{
	// The plain blend knows three values: one of the fog, one of the sun and one of the air. Each volume sets some of them.
	constexpr int32 NumValues = 3;
	// Index 0 of each array stands for FogDensity, 1 for SunIntensity and 2 for MieAnisotropy.
	// Weight belongs to a single look and is worked out anew for each view point.
	struct FPlainVolume
	{
		FVector Center, Extent;
		float Priority, BlendDistance;
		bool bIsSet[NumValues];
		float Start[NumValues], End[NumValues];
		float Weight;
	};
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AddLocalPlayer(World);
	// Volumes and looks draw from this one stream in turn, so an added or removed draw changes
	// every value after it.
	FRandomStream Random(SeedOf(23));
	TArray<FPlainVolume> Volumes;
	for (int32 Index = 0; Index < 12; ++Index)
	{
		FPlainVolume Volume;
		Volume.Center = FVector(Random.FRandRange(-4000.f, 4000.f), Random.FRandRange(-4000.f, 4000.f), 0.0);
		Volume.Extent = FVector(Random.FRandRange(500.f, 2500.f), Random.FRandRange(500.f, 2500.f), 1000.0);
		// Whole numbers from 1 to 4 let the priority serve as an array index below. Twelve volumes
		// in four groups also ensure that some share a priority.
		Volume.Priority = Random.RandRange(1, 4);
		// Gives 0, 600, 1200 or 1800. A distance of 0 makes a hard edge, where the volume counts
		// fully or not at all.
		Volume.BlendDistance = Random.RandRange(0, 3) * 600.f;
		UKRBiome* const Biome = NewObject<UKRBiome>(World.Get());
		for (int32 Value = 0; Value < NumValues; ++Value)
		{
			Volume.bIsSet[Value] = Random.FRand() < 0.7f;
			Volume.Start[Value] = Random.FRand();
			Volume.End[Value] = Random.FRand();
		}
		Biome->OverrideFogDensity = Volume.bIsSet[0];
		Biome->OverrideSunIntensity = Volume.bIsSet[1];
		Biome->OverrideMieAnisotropy = Volume.bIsSet[2];
		// The ramps are set even where the override flag is off, so a curve used without its flag
		// would show up as a wrong value.
		SetRamp(Biome->FogDensity2, Volume.Start[0], Volume.End[0]);
		SetRamp(Biome->SunIntensity2, Volume.Start[1], Volume.End[1]);
		SetRamp(Biome->MieAnisotropy2, Volume.Start[2], Volume.End[2]);
		SpawnVolume(World, Volume.Center, Volume.Extent, Volume.Priority, Volume.BlendDistance, Biome);
		Volumes.Add(Volume);
	}
	// Lerps depend on their order, so low priorities come first and higher ones are laid over
	// them. The stable sort keeps volumes of equal priority in the order they were spawned.
	Volumes.StableSort([](const FPlainVolume& A, const FPlainVolume& B) { return A.Priority < B.Priority; });

	// This override is static and outlives the world, so the end of the test sets it back to 1.
	// The sun is expected at half its blended intensity.
	AKRSkySphere::SetDirectionalLightIntensityMultiplierOverride(0.5f);
	int32 NumBlends = 0;
	constexpr int32 FewestBlends = 200; // Volumes with narrow edges need more looks for them.
	// Takes at least 400 looks, then goes on until more than 200 blends have been seen or 4000
	// looks are done.
	for (int32 Look = 0; Look < 400 || (NumBlends <= FewestBlends && Look < 4000); ++Look)
	{
		const FVector ViewPoint(Random.FRandRange(-6000.f, 6000.f), Random.FRandRange(-6000.f, 6000.f), 0.0);
		const float Hour = Random.FRandRange(0.f, 23.9f);
		SetHour(World, Hour);
		LookFrom(World, ViewPoint);

		float GroupWeights[5] = {};
		for (FPlainVolume& Volume : Volumes)
		{
			// Distance to the box, 0 inside it. With the centre at 0, an extent of 1000 and a view
			// point at (1300, 400), the overshoot is (300, -600, -1000), which is cut to (300, 0,
			// 0) and gives 300.
			const double Distance = ((ViewPoint - Volume.Center).GetAbs() - Volume.Extent).ComponentMax(FVector::ZeroVector).Size();
			// A distance of 300 with a blend distance of 600 gives 0.5. A blend distance of 0
			// never reaches the division, because no distance is below it.
			Volume.Weight = Distance == 0.0 ? 1.f : Distance < Volume.BlendDistance ? 1.f - Distance / Volume.BlendDistance : 0.f;
			GroupWeights[int32(Volume.Priority)] += Volume.Weight;
		}
		float Shares[5] = {}, Left = 1.f;
		// Higher priorities take their share of the whole first. If group 4 weighs 0.6 and group 3
		// weighs 1.5, they get 0.6 and the remaining 0.4, and groups 2 and 1 get nothing.
		for (int32 Priority = 4; Priority >= 1; --Priority)
		{
			Shares[Priority] = FMath::Min(Left, GroupWeights[Priority]);
			Left -= Shares[Priority];
		}
		FSkySphereSettings Sky;
		AKRWorldSettings::Get(World.Get())->GetSkySphere()->GetSkySphereSettings(Hour, Sky);
		// The values that hold where no volume reaches: fixed ones for fog and air, and the sky
		// sphere's own for the sun at this hour.
		float Expected[NumValues] = { 0.02f, Sky.SunIntensity, 0.8f };
		for (const FPlainVolume& Volume : Volumes)
		{
			const int32 Priority = int32(Volume.Priority);
			// Volumes of one group divide its share by weight: a share of 0.4 for weights 1 and
			// 0.5 gives about 0.267 and 0.133. The test for a weight above 0 also avoids dividing
			// by an empty group's 0.
			const float Weight = Volume.Weight > 0.f ? Volume.Weight * Shares[Priority] / GroupWeights[Priority] : 0.f;
			for (int32 Value = 0; Value < NumValues; ++Value)
			{
				const float Target = FMath::Lerp(Volume.Start[Value], Volume.End[Value], Hour / 24.f);
				// A value that the volume does not set is blended with itself and stays as it was,
				// yet the volume has still used up its share, which lower priorities do not get
				// back.
				Expected[Value] = FMath::Lerp(Expected[Value], Volume.bIsSet[Value] ? Target : Expected[Value], Weight);
			}
			// Counts volumes with a partial weight, so one look can add several.
			NumBlends += Weight > 0.f && Weight < 1.f;
		}
		ASSERT_NEAR(FogOf(World).FogDensity, Expected[0], 2e-3f) << testing::PrintToString(ViewPoint) << " at " << Hour;
		ASSERT_NEAR(GetSunIntensity(World), Expected[1] * 0.5f, 2e-3f);
		ASSERT_NEAR(AirOf(World).MieAnisotropy, Expected[2], 2e-3f);
	}
	// Without enough partial weights the comparison would have passed mostly on plain insides and
	// outsides.
	EXPECT_GT(NumBlends, FewestBlends);
	AKRSkySphere::SetDirectionalLightIntensityMultiplierOverride(1.f);
}

TEST_F(Atmosphere, APlayerWalksIntoTheMarshAndAServerKeepsTheDefaults)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	SetHour(Server, 6.f);
	// A factor of 0 tells the two worlds apart: the client's sun must go dark while the server's
	// keeps shining.
	AKRSkySphere::SetDirectionalLightIntensityMultiplierOverride(0.f);
	Tick();
	EXPECT_NEAR(FogOf(Client).FogDensity, 0.02f, 1e-6f);
	EXPECT_GT(GetSunIntensity(Server), 0.f) << "the factor is for those who watch";
	EXPECT_EQ(GetSunIntensity(Client), 0.f);

	// The pawn is moved on the server, and the client's view follows only once the move has
	// reached it, hence the wait below.
	APawn* const Body = CastChecked<APlayerController>(Server->GetPlayerControllerIterator()->Get())->GetPawn();
	Body->TeleportTo(FVector(-28000, -30000, 200), FRotator::ZeroRotator);
	// The threshold lies well above the default of 0.02, so the wait ends only when the marsh has
	// taken hold. The checks after it depend on that.
	ASSERT_TRUE(AdvanceUntil([&] { return FogOf(Client).FogDensity > 0.07f; }, 5.0));
	EXPECT_NEAR(FindActor<AExponentialHeightFog>(Client)->GetActorLocation().Z, 400.0, 0.1) << "from the base biome";
	EXPECT_NEAR(AirOf(Client).MieScatteringScale, 0.01f, 1e-5f) << "from the biome itself";
	EXPECT_NEAR(FogOf(Server).FogDensity, 0.02f, 1e-6f);
	AKRSkySphere::SetDirectionalLightIntensityMultiplierOverride(1.f);

	FSeverityMessageMap Messages;
	SetConsoleVariable(TEXT("Atmosphere.DebugVolumes"), TEXT("1"));
	FCoreDelegates::OnGetOnScreenMessages.Broadcast(Messages);
	EXPECT_EQ(Messages.Num(), 2) << "only the volume of the reeds counts";
	SetConsoleVariable(TEXT("Atmosphere.DebugVolumes"), TEXT("0"));
	// Messages is not emptied in between, so a count that stays at 2 shows that nothing was added
	// with the variable off.
	FCoreDelegates::OnGetOnScreenMessages.Broadcast(Messages);
	EXPECT_EQ(Messages.Num(), 2);
}

TEST_F(Atmosphere, BiomesInheritEachPropertyOnItsOwn)
{
	FTestWorld& World = Open();
	UKRBiome* const Chain[] = { NewObject<UKRBiome>(), NewObject<UKRBiome>(), NewObject<UKRBiome>() };
	for (int32 Index = 0; Index < 3; ++Index)
	{
		// The order is 0, 1, 2 and back to 0. A search for a property that none of them overrides,
		// such as SunLightColor, has to notice the circle or it would never end.
		Chain[Index]->BaseBiome = Chain[(Index + 1) % 3]; // A circle.
		// Each curve is constant at its biome's index, so a result tells which biome it came from.
		SetRamp(Chain[Index]->SunIntensity2, Index, Index);
		SetRamp(Chain[Index]->MoonIntensity2, Index, Index);
		SetRamp(Chain[Index]->FilmSlope2, Index, Index);
	}
	Chain[0]->OverrideSunIntensity = Chain[1]->OverrideSunIntensity = true;
	Chain[2]->OverrideMoonIntensity = Chain[2]->OverrideFilmSlope = true;
	Chain[1]->OverrideFogHeight = true;

	FSkySphereSettings Sky;
	// The hour lies beyond the last key at 24, which makes no difference to constant curves.
	GetBiomeSkySphereSettings(Chain[0], 30.f, Sky);
	EXPECT_TRUE(Sky.bOverride_SunIntensity && Sky.bOverride_MoonIntensity);
	EXPECT_FALSE(Sky.bOverride_SunLightColor || Sky.bOverride_MoonLightColor);
	// Biomes 0 and 1 both override the sun, and the nearer one wins. The moon is set only by biome
	// 2, two steps up the chain.
	EXPECT_EQ(Sky.SunIntensity, 0.f);
	EXPECT_EQ(Sky.MoonIntensity, 2.f);
	FExponentialFogSettings Fog;
	GetBiomeFogSettings(nullptr, 0.f, Fog);
	EXPECT_FALSE(Fog.bOverride_FogHeight);
	GetBiomeFogSettings(Chain[0], 0.f, Fog);
	EXPECT_TRUE(Fog.bOverride_FogHeight);
	EXPECT_EQ(Fog.FogHeight, 0.f) << "a curve without keys";

	AKRAtmosphereVolume* const Volume = SpawnVolume(World, FVector::ZeroVector, FVector(100), 3.f, 50.f, Chain[0]);
	const FPostProcessVolumeProperties Properties = Volume->GetProperties();
	EXPECT_TRUE(Properties.bIsEnabled && !Properties.bIsUnbound);
	EXPECT_TRUE(Properties.Settings->bOverride_FilmSlope);
	EXPECT_FALSE(Properties.Settings->bOverride_FilmToe || Properties.Settings->bOverride_ColorGain);
	EXPECT_EQ(Properties.Settings->FilmSlope, 2.f);
	// The engine keeps this list in ascending order of priority, so being last shows that the
	// priority of 3 was taken up when the components were registered again.
	EXPECT_EQ(World->PostProcessVolumes.Last(), Volume);
	Volume->SetHidden(true);
	EXPECT_FALSE(Volume->GetProperties().bIsEnabled);
	Volume->Destroy();
	// After Destroy the pointer is only compared with the entries. Both lists hold volumes by
	// reference, so each has to let go of it.
	EXPECT_FALSE(World->PostProcessVolumes.Contains(Volume));
	EXPECT_FALSE(AKRWorldSettings::Get(World.Get())->mFogVolumes.Contains(Volume));
}

/** Writes an object as an asset of an older version, and reads it into another one. */
static void CopyAsVersion(UObject& From, UObject& To, int32 Version)
{
	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	// The proxy writes object references as path strings, which a bare memory archive does not
	// handle.
	FObjectAndNameAsStringProxyArchive Out(Writer, true);
	// The bytes carry no version of their own, so writer and reader are both given the same number
	// by hand. Loading code that asks for this custom version then takes the path for old data.
	Out.SetCustomVersion(FTessellarisCustomVersion::GUID, Version, TEXT("Dev-Framework"));
	From.Serialize(Out);
	FMemoryReader Reader(Bytes);
	FObjectAndNameAsStringProxyArchive In(Reader, true);
	In.SetCustomVersion(FTessellarisCustomVersion::GUID, Version, TEXT("Dev-Framework"));
	To.Serialize(In);
	EXPECT_FALSE(In.IsError());
}

TEST_F(Atmosphere, BiomesOfOlderVersionsMoveToTheirNewCurves)
{
	// Nothing else refers to these biomes, so the strong pointers keep them from garbage
	// collection.
	const TStrongObjectPtr<UKRBiome> Old(NewObject<UKRBiome>());
	// A curve with a single key has that key's value at every hour, which is why the checks at
	// hour 0 find values keyed at hour 6. Colour curve 0 is red and 1 is green.
	Old->FogDensity.mCurveData.EditorCurveData.AddKey(6.f, 0.5f);
	Old->CloudOpacity.mCurveData.EditorCurveData.AddKey(6.f, 0.5f);
	Old->FogInscatteringColor.mCurveData.ColorCurves[1].AddKey(6.f, 0.25f);
	Old->DirectionalInscatteringLuminance.mCurveData.ColorCurves[0].AddKey(6.f, 0.75f);

	for (const int32 Version : { 23, 24, 25 })
	{
		SCOPED_TRACE(Version);
		const TStrongObjectPtr<UKRBiome> Biome(NewObject<UKRBiome>());
		CopyAsVersion(*Old, *Biome, Version);
		// Versions 23 and 24 move the density to the new curve and empty the old one, while 25
		// leaves both alone. Only 23 takes its luminances from the old colours.
		const bool bIsMoved = Version < 25, bHasColors = Version == 23;
		EXPECT_EQ(Biome->FogDensity2.EditorCurveData.Eval(0.f), bIsMoved ? 0.5f : 0.02f);
		EXPECT_EQ(Biome->FogDensity.mCurveData.EditorCurveData.IsEmpty(), bIsMoved);
		// The cloud opacity has a key as well but stays in its old curve for every version.
		EXPECT_FALSE(Biome->CloudOpacity.mCurveData.EditorCurveData.IsEmpty());
		EXPECT_TRUE(Biome->CloudOpacity2.EditorCurveData.IsEmpty());
		EXPECT_FALSE(Biome->FogInscatteringColor.mCurveData.ColorCurves[1].IsEmpty());

		EXPECT_EQ(Biome->OverrideFogInscatteringLuminance, bHasColors);
		// Version 23 brings the green key of the old colour, and 25 leaves the curve the keys it
		// starts with. Only 24 ends up without keys, as the old fog luminance was given none.
		EXPECT_EQ(Biome->FogInscatteringLuminance2.ColorCurves[1].IsEmpty(), Version == 24);
		EXPECT_EQ(Biome->FogInscatteringLuminance2.GetLinearColorValue(0.f).G, bHasColors ? 0.25f : 0.f);
		// The colour, which has no keys, replaces the luminance of the oldest version.
		EXPECT_FALSE(Biome->OverrideDirectionalInscatteringLuminance);
		EXPECT_EQ(Biome->DirectionalInscatteringLuminance2.GetLinearColorValue(0.f).R, Version == 24 ? 0.75f : 0.f);
	}
}

TEST_F(Atmosphere, VolumesOfOldVersionsKeepTheirColours)
{
	FTestWorld& World = Open();
	AKRAtmosphereVolume* const Old = World->SpawnActor<AKRAtmosphereVolume>();
	AKRAtmosphereVolume* const Volume = World->SpawnActor<AKRAtmosphereVolume>();
	ValueOf<FRuntimeCurveLinearColor>(Old, TEXT("mSaturation")).ColorCurves[2].AddKey(3.f, 0.5f);
	// Both rounds read into the same volume, so 15, which must move nothing, comes first. The
	// other way round, the key moved for 14 could still be there.
	for (const int32 Version : { 15, 14 })
	{
		CopyAsVersion(*Old, *Volume, Version);
		// Called by hand, because a copy through memory does not pass the package loader that
		// would call it.
		Volume->PostLoad();
		EXPECT_EQ(ValueOf<FRuntimeCurveLinearColor>(Volume, TEXT("mColorSaturation")).ColorCurves[2].GetNumKeys(), Version == 14 ? 1 : 0);
	}
}

TEST_F(Atmosphere, ParticlesDriftWithTheWind)
{
	FTestWorld& World = Open();
	UKRCollectionParamUniformFloat* const Wind = NewObject<UKRCollectionParamUniformFloat>();
	EXPECT_TRUE(Wind->GetValue().IsZero());
	UMaterialParameterCollection* const Collection = NewObject<UMaterialParameterCollection>();
	SetValue<TObjectPtr<UMaterialParameterCollection>>(Wind, TEXT("Collection"), Collection);
	// The world settings as outer give the component a world, through which the collection's
	// instance can be found.
	UParticleSystemComponent* const Particles = NewObject<UParticleSystemComponent>(World->GetWorldSettings());

	EXPECT_TRUE(Wind->GetValue().IsZero());
	EXPECT_TRUE(Wind->GetValue(0.f, Particles).IsZero());
	// The collection's default speed is 2 and the world's instance is set to 1 below, so the two
	// sources can be told apart.
	Collection->ScalarParameters.Add({ TEXT("WindSpeed"), 2.f });
	EXPECT_TRUE(Wind->GetValue().IsZero()) << "there is no direction";
	Collection->VectorParameters.Add({ TEXT("WindDirection"), FLinearColor(0.f, 1.f, 0.f) });
	World->GetParameterCollectionInstance(Collection)->SetScalarParameterValue(TEXT("WindSpeed"), 1.f);

	// Equal seeds give both calls the same random draws, so the results differ only by the speeds.
	FRandomStream Random(SeedOf(5)), Same(SeedOf(5));
	for (int32 Draw = 0; Draw < 100; ++Draw)
	{
		const FVector Default = Wind->GetValue(0.f, nullptr, 0, &Random), InWorld = Wind->GetValue(0.f, Particles, 0, &Same);
		// At speed 1 the wind blows along Y alone, between 1000 and 1500. Without a component the
		// default speed of 2 applies, so a draw of 1200 here is 2400 there.
		ASSERT_TRUE(InWorld.X == 0.0 && InWorld.Y > 1000.0 && InWorld.Y <= 1500.0);
		ASSERT_TRUE(Default.Equals(InWorld * 2.0, 0.01));
	}
}
