/*
 * Checks the values that the animation of railroad vehicles computes for its pose, and the effects
 * and sound of the brakes. The first test updates the animations of a real train on a curve and
 * compares them with the geometry of the track. The second feeds numbers straight into the proxy,
 * without any vehicle. The third calls the effect functions in the order that braking would and
 * lists the particles that run after each stage.
 */
#include "AkComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "FreightFixture.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Railroad/KRRailroadVehicleAnim.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "ValueOf.h"

namespace
{
	class RailroadVehicleAnimation : public FFreightFixture
	{
	public:
		static UKRRailroadVehicleAnim* GetAnimation(const AKRRailroadVehicle* Vehicle)
		{
			return CastChecked<UKRRailroadVehicleAnim>(Vehicle->GetMesh()->GetAnimInstance());
		}
		/** Updates the animation of a vehicle, and returns the values that the pose is made from. */
		static const FAnimInstanceProxyRailroadVehicle& Animate(const AKRRailroadVehicle* Vehicle)
		{
			UKRRailroadVehicleAnim* const Animation = GetAnimation(Vehicle);
			// The update is forced with a step of 0.1 seconds, so the values belong to the
			// vehicle's present position and do not wait for the mesh to tick.
			Animation->UpdateAnimation(0.1f, false);
			return ValueOf<FAnimInstanceProxyRailroadVehicle>(Animation, TEXT("mProxy"));
		}
	};
}

TEST_F(RailroadVehicleAnimation, CouplersMeetHalfwayAndBogiesFollowTheTrack)
{
	AKRBuildableRailroadTrack* const Curve = LayCurve(*World, FVector::ZeroVector, FVector(1, 0, 0), FVector(6000, 6000, 0), FVector(0, 1, 0));
	// The train stands on the curve, 1500 before its end, so neighbouring vehicles point in
	// different directions and the couplers have to swing to meet.
	const AKRTrain* const Train = PlaceTrain(Curve, Curve->GetLength() - 1500.f, TEXT("DHh"));
	Advance(0.5);
	// Computes where the end of a coupler is in the world. The joint lies 30 inside the end of the
	// vehicle, and the bar is 60 long plus its extension. For a vehicle of length 1600 the joint
	// is at 770, and a straight bar without extension ends at 830, 30 beyond the vehicle.
	const auto FindTip = [](const AKRRailroadVehicle* Vehicle, ERailroadVehicleCoupler Coupler)
	{
		const bool bFront = Coupler == ERailroadVehicleCoupler::RVC_FRONT;
		const FAnimInstanceProxyRailroadVehicle& Values = Animate(Vehicle);
		const double Joint = (Vehicle->GetLength() - 60.0) / 2.0;
		const FVector Bar = bFront ? Values.mFrontCouplerDirection * (60.0 + Values.mFrontCouplerExtension)
								   : Values.mBackCouplerDirection * (60.0 + Values.mBackCouplerExtension);
		return Vehicle->GetMesh()->GetComponentTransform().TransformPosition(FVector(bFront ? Joint : -Joint, 0, 0) + Bar);
	};
	for (int32 Index = 0; Index < 2; ++Index)
	{
		const AKRRailroadVehicle* const Ahead = GetVehicle(Train, Index);
		const AKRRailroadVehicle* const Behind = GetVehicle(Train, Index + 1);
		EXPECT_LT(FVector::Dist(FindTip(Ahead, Ahead->GetRearCoupler()), FindTip(Behind, Behind->GetFrontCoupler())), 1.0) << Index;
	}

	const FAnimInstanceProxyRailroadVehicle& Engine = Animate(GetVehicle(Train, 0));
	EXPECT_TRUE(Engine.mFrontConnectorTranslation.IsZero()) << "nothing is coupled there";
	// A copy of the engine's position is moved 500 along the track to where the front bogie should
	// be, so the train itself stays put. The direction of the track there, relative to the engine,
	// is the expected turn.
	FRailroadTrackPosition Wheelset = GetVehicle(Train, 0)->GetTrackPosition();
	float Moved = 0.f;
	AKRRailroadSubsystem::MoveTrackPosition(Wheelset, 500.f, Moved, 0.f);
	FVector Location, Direction;
	Wheelset.GetWorldLocationAndDirection(Location, Direction);
	const double Turn = (Direction.Rotation() - GetVehicle(Train, 0)->GetActorRotation()).Yaw;
	// Makes sure that the track really bends here. On a straight piece the next checks would pass
	// with zeros.
	EXPECT_GT(Turn, 3.0);
	EXPECT_NEAR(Engine.mFrontBogieRotation.Yaw, Turn, 0.1);
	// The roll is 20 times the turn in radians: a turn of 6 degrees gives about 2.09.
	EXPECT_NEAR(Engine.mTrackCurvature.Roll, 20.0 * FMath::DegreesToRadians(Turn), 0.01);
}

TEST_F(RailroadVehicleAnimation, TheMotionOfTheTrainDrivesTheStates)
{
	// Each row gives the input and then the flags that must result. Braking at 150 sets only the
	// second transition, while at 1500 it sets both. Standing still and pulling without brakes
	// both mean stop, and only traction sets the throttle.
	const struct
	{
		float Speed, Traction, AirBrake;
		bool bTransition01, bTransition02, bReset01, bStop, bThrottle;
	} Cases[] = {
		{ 0.f, 0.f, 0.f, false, false, false, true, false },
		{ 150.f, 0.f, 0.8f, false, true, true, false, false },
		{ 1500.f, 0.f, 0.8f, true, true, true, false, false },
		{ 1500.f, 1.f, 0.f, false, false, false, true, true },
	};
	for (const auto& Case : Cases)
	{
		FAnimInstanceProxyRailroadVehicle Values;
		Values.mIsLocomotive = true;
		Values.mSmoothedSpeed = Case.Speed;
		Values.mForwardSpeed = Case.Speed / 3000.f;
		Values.mIsMoving = Case.Speed > 1.f;
		Values.mSmoothedTractionPct = Case.Traction;
		Values.mSmoothedAirBrakingPct = Case.AirBrake;
		Values.Update(0.1f);
		// Case is a reference into the array, so the difference of the addresses is the number of
		// the row.
		SCOPED_TRACE(&Case - Cases);
		EXPECT_EQ(Values.mAGHandBrakeTransition01, Case.bTransition01);
		EXPECT_EQ(Values.mAGHandBrakeTransition02, Case.bTransition02);
		EXPECT_EQ(Values.mAGHandBrakeReset01, Case.bReset01);
		EXPECT_EQ(Values.mAGHandBrakeStop, Case.bStop);
		EXPECT_EQ(Values.mAGThrottlePositive, Case.bThrottle);
		// The factor never falls below 1.5. At speed 1500 without traction the force is 1.5 * 0.5
		// = 0.75, and with full traction 2.86 * 0.5 = 1.43.
		EXPECT_FLOAT_EQ(Values.mTractiveForce, FMath::Max(Case.Traction * 2.86f, 1.5f) * Case.Speed / 3000.f);
	}
}

TEST_F(RailroadVehicleAnimation, BrakesThrowSparksAndSteamWhereSomebodySeesIt)
{
	World = &Open(FString(), { NM_Standalone });
	AKRTrain* const Train = PlaceTrain(LayTrack(*World, FVector::ZeroVector, FVector(5000, 0, 0)), 4000.f, TEXT("D"));
	AKRRailroadVehicle* const Engine = GetVehicle(Train, 0);
	Advance(0.1);
	/** Lists the running effects, in order of their names. */
	const auto ListEffects = [Engine]
	{
		TArray<FString> Names;
		for (const UParticleSystemComponent* const Effect : TInlineComponentArray<UParticleSystemComponent*>(Engine))
		{
			if (IsValid(Effect) && Effect->IsActive())
			{
				Names.Add(Effect->Template->GetName());
			}
		}
		// Sorting makes the result independent of the order in which the components were created.
		Names.Sort();
		return FString::Join(Names, TEXT(" "));
	};
	UKRRailroadVehicleAnim* const Animation = GetAnimation(Engine);
	Animation->SetupHandBrakeEffects();
	Animation->TriggerHandBrakeVfx();
	// The engine has not gained significance yet, so setup and trigger must show nothing.
	EXPECT_EQ(ListEffects(), FString());

	IKRSignificanceInterface::Execute_GainedSignificance(Engine);
	// The setup is repeated, because the first one ran while the engine was not significant.
	Animation->SetupHandBrakeEffects();
	Animation->TriggerHandBrakeVfx();
	// A second trigger must not add effects: there is still one emergency effect and one pair of
	// sparks.
	Animation->TriggerHandBrakeVfx();
	EXPECT_EQ(ListEffects(), TEXT("Particles_Emergency Particles_Sparks Particles_Sparks"));
	Animation->RemoveHandBrakeEffects();
	Animation->RemoveBrakeEffects();
	// Steam remains once the sparks are removed, so it has to be running after both removals.
	EXPECT_EQ(ListEffects(), TEXT("Particles_Steam Particles_Steam"));
	const UAkComponent* const Sound = Engine->FindComponentByClass<UAkComponent>();
	ASSERT_TRUE(Sound);
	EXPECT_TRUE(Sound->HasActiveEvents());
	EXPECT_FALSE(Sound->GetAttachSocketName().IsNone()) << "It comes from the brakes.";
}
