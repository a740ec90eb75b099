#include "Components/PrimitiveComponent.h"
#include "Physics/PhysicsScene.h"

FRigidBodySimulation* UPrimitiveComponent::FindSimulation() const
{
	const FPhysicsScene* const Scene = Body != INDEX_NONE ? GetPhysicsScene() : nullptr;
	return Scene ? Scene->FindSimulationOf(Body) : nullptr;
}

void UPrimitiveComponent::UpdateSimulation()
{
	if (BodyInstance.bSimulatePhysics && Body != INDEX_NONE && IsPhysicsCollisionEnabled())
	{
		FRigidBodySettings Settings;
		Settings.Mass = BodyInstance.bOverrideMass ? BodyInstance.MassInKgOverride : 0.f;
		Settings.LinearDamping = BodyInstance.LinearDamping;
		Settings.AngularDamping = BodyInstance.AngularDamping;
		Settings.bGravity = BodyInstance.bEnableGravity;
		GetPhysicsScene()->GetSimulation().Simulate(Body, Settings);
	}
	else if (FRigidBodySimulation* const Simulation = FindSimulation())
	{
		Simulation->StopSimulating(Body);
	}
}

void UPrimitiveComponent::SetSimulatePhysics(bool bSimulate)
{
	if (bSimulate)
	{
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

FVector UPrimitiveComponent::GetComponentVelocity() const { return IsAnySimulatingPhysics() ? GetPhysicsLinearVelocity() : Super::GetComponentVelocity(); }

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
