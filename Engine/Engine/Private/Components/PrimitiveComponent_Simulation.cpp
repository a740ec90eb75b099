/*
 * Connects a primitive component to the rigid body simulation of its physics scene. The setters
 * for gravity, damping and mass store their values in BodyInstance, and UpdateSimulation then
 * hands the whole set to the simulation or stops simulating the body. The other methods look the
 * simulation up anew through FindSimulation and pass Body to it. When there is none, velocity
 * changes and impulses do nothing, and the getters return zero, false or a fallback.
 */
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "Physics/PhysicsScene.h"

FRigidBodySimulation* UPrimitiveComponent::FindSimulation() const
{
	// Null when the component has no body, when there is no scene, or when the scene finds no
	// simulation for the body. Callers take null to mean that the body is not simulated.
	const FPhysicsScene* const Scene = Body != INDEX_NONE ? GetPhysicsScene() : nullptr;
	return Scene ? Scene->FindSimulationOf(Body) : nullptr;
}

void UPrimitiveComponent::UpdateSimulation()
{
	if (BodyInstance.bSimulatePhysics && Body != INDEX_NONE && IsPhysicsCollisionEnabled())
	{
		FRigidBodySettings Settings;
		// A mass left in MassInKgOverride does not count while bOverrideMass is off: with 50
		// stored, zero is passed on.
		Settings.Mass = BodyInstance.bOverrideMass ? BodyInstance.MassInKgOverride : 0.f;
		Settings.LinearDamping = BodyInstance.LinearDamping;
		Settings.AngularDamping = BodyInstance.AngularDamping;
		Settings.bGravity = BodyInstance.bEnableGravity;
		GetPhysicsScene()->GetSimulation().Simulate(Body, Settings);
	}
	else if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		// Also reached while bSimulatePhysics is still on, once the collision settings no longer
		// include physics.
		Simulation->StopSimulating(Body);
	}
}

void UPrimitiveComponent::SetSimulatePhysics(bool bSimulate)
{
	if (bSimulate)
	{
		// A simulated body moves by itself, so it stops following its parent but stays where it
		// is. Switching the simulation off later does not restore the attachment.
		DetachFromComponent(FDetachmentTransformRules::KeepWorldTransform);
	}
	BodyInstance.bSimulatePhysics = bSimulate;
	UpdateSimulation();
}

void UPrimitiveComponent::SetEnableGravity(bool bGravityEnabled)
{
	BodyInstance.bEnableGravity = bGravityEnabled;
	UpdateSimulation();
}

float UPrimitiveComponent::GetMass() const
{
	const FRigidBodySimulation* const Simulation = FindSimulation();
	return Simulation ? static_cast<float>(Simulation->GetMass(Body)) : 0.f;
}

FVector UPrimitiveComponent::GetComponentVelocity() const
{
	// Only the root of a vehicle has a velocity of its own, and the other parts move with it.
	const FVector Velocity = IsAnySimulatingPhysics() ? GetPhysicsLinearVelocity() : Super::GetComponentVelocity();
	// A zero velocity asks the parent, and so on up the chain. A part without a velocity on a
	// parent moving at (300, 0, 0) reports (300, 0, 0).
	return Velocity.IsZero() && GetAttachParent() ? GetAttachParent()->GetComponentVelocity() : Velocity;
}

FVector UPrimitiveComponent::GetPhysicsLinearVelocity(FName BoneName) const
{
	const FRigidBodySimulation* const Simulation = FindSimulation();
	return Simulation ? Simulation->GetLinearVelocity(Body) : FVector::ZeroVector;
}

FVector UPrimitiveComponent::GetPhysicsAngularVelocityInRadians(FName BoneName) const
{
	const FRigidBodySimulation* const Simulation = FindSimulation();
	return Simulation ? Simulation->GetAngularVelocity(Body) : FVector::ZeroVector;
}

void UPrimitiveComponent::SetPhysicsLinearVelocity(FVector NewVel, bool bAddToCurrent, FName BoneName)
{
	if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		Simulation->SetLinearVelocity(Body, bAddToCurrent ? Simulation->GetLinearVelocity(Body) + NewVel : NewVel);
	}
}

void UPrimitiveComponent::SetPhysicsAngularVelocityInRadians(FVector NewAngVel, bool bAddToCurrent, FName BoneName)
{
	if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		Simulation->SetAngularVelocity(Body, bAddToCurrent ? Simulation->GetAngularVelocity(Body) + NewAngVel : NewAngVel);
	}
}

void UPrimitiveComponent::AddImpulse(FVector Impulse, FName BoneName, bool bVelChange)
{
	if (const FRigidBodySimulation* const Simulation = FindSimulation())
	{
		// An impulse of (500, 0, 0) on 50 kg adds (10, 0, 0) to the velocity. With bVelChange it
		// adds (500, 0, 0) whatever the mass.
		SetPhysicsLinearVelocity(bVelChange ? Impulse : Impulse / Simulation->GetMass(Body), true);
	}
}

bool UPrimitiveComponent::RigidBodyIsAwake(FName BoneName) const
{
	const FRigidBodySimulation* const Simulation = FindSimulation();
	return Simulation && Simulation->IsAwake(Body);
}

void UPrimitiveComponent::WakeRigidBody(FName BoneName)
{
	if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		Simulation->Wake(Body);
	}
}

void UPrimitiveComponent::PutRigidBodyToSleep(FName BoneName)
{
	if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		Simulation->Sleep(Body);
	}
}

void UPrimitiveComponent::AddImpulseAtLocation(FVector Impulse, FVector Location, FName BoneName)
{
	if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		Simulation->AddImpulseAt(Body, Impulse, Location);
	}
}

void UPrimitiveComponent::AddForce(FVector Force, FName BoneName, bool bAccelChange)
{
	if (FindSimulation())
	{
		// Force times frame time is an impulse, so a lasting push needs a call in each frame. A
		// force of 600 over 0.02 s gives 12, which adds 0.24 to the velocity of 50 kg.
		AddImpulse(Force * GetWorld()->GetDeltaSeconds(), BoneName, bAccelChange);
	}
}

void UPrimitiveComponent::SetLinearDamping(float InDamping)
{
	// std::exchange stores the new value and returns the old one, so the simulation is updated
	// only on a change.
	if (std::exchange(BodyInstance.LinearDamping, InDamping) != InDamping)
	{
		UpdateSimulation();
	}
}

void UPrimitiveComponent::SetAngularDamping(float InDamping)
{
	if (std::exchange(BodyInstance.AngularDamping, InDamping) != InDamping)
	{
		UpdateSimulation();
	}
}

void UPrimitiveComponent::SetMassOverrideInKg(FName BoneName, float MassInKg, bool bOverrideMass)
{
	BodyInstance.bOverrideMass = bOverrideMass;
	BodyInstance.MassInKgOverride = MassInKg;
	UpdateSimulation();
}

FVector UPrimitiveComponent::GetCenterOfMass(FName BoneName) const
{
	const FRigidBodySimulation* const Simulation = FindSimulation();
	return Simulation ? Simulation->GetCenterOfMass(Body) : GetComponentLocation();
}

bool UPrimitiveComponent::GetRigidBodyState(FRigidBodyState& OutState, FName BoneName) const
{
	const FRigidBodySimulation* const Simulation = FindSimulation();
	const FBodyInstance* const Instance = Simulation ? GetBodyInstance(BoneName) : nullptr;
	if (!Instance)
	{
		return false;
	}
	const FTransform Transform = Instance->GetUnrealWorldTransform();
	// Neither flag value includes NeedsUpdate, so SetRigidBodyReplicatedTarget ignores this state
	// until that flag is added.
	OutState = { Transform.GetLocation(), Transform.GetRotation(), GetPhysicsLinearVelocity(), GetPhysicsAngularVelocityInDegrees(),
		Simulation->IsAwake(Body) ? ERigidBodyFlags::None : ERigidBodyFlags::Sleeping };
	return true;
}

void UPrimitiveComponent::SetRigidBodyReplicatedTarget(const FRigidBodyState& UpdatedState, FName BoneName)
{
	FBodyInstance* const Instance = FindSimulation() ? GetBodyInstance(BoneName) : nullptr;
	if (!Instance || !(UpdatedState.Flags & ERigidBodyFlags::NeedsUpdate) || UpdatedState.Position.ContainsNaN() || !UpdatedState.Quaternion.IsNormalized())
	{
		return;
	}
	// The state carries no scale, so the component keeps its own.
	Instance->SetBodyTransform(FTransform(UpdatedState.Quaternion, UpdatedState.Position, GetComponentScale()), ETeleportType::TeleportPhysics);
	SetPhysicsLinearVelocity(UpdatedState.LinVel);
	// The state holds degrees, as GetRigidBodyState writes them: 180 becomes about 3.14 radians.
	SetPhysicsAngularVelocityInRadians(UpdatedState.AngVel * (UE_DOUBLE_PI / 180.0));
}
