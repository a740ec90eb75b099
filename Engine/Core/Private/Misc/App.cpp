/*
 * Holds the application's clock values and names, and answers queries about the build, partly by
 * forwarding to BuildSettings.
 */
#include "Misc/App.h"

#include "BuildSettings.h"

double FApp::CurrentTime = 0.0;
double FApp::LastTime = 0.0;
double FApp::DeltaTime = 1.0 / 30.0;

namespace
{
	// A static inside a function is built on first use, so other static initializers can already
	// call this.
	FString& ProjectName()
	{
		static FString Name(TEXT("Tessellaris"));
		return Name;
	}

	FString& GraphicsRHI()
	{
		static FString Name(TEXT("Null"));
		return Name;
	}
}

const TCHAR* LexToString(EBuildConfiguration Configuration)
{
	// The order must match the enumerator values, because the value is the index.
	constexpr const TCHAR* Names[] = { TEXT("Unknown"), TEXT("Debug"), TEXT("DebugGame"), TEXT("Development"), TEXT("Shipping"), TEXT("Test") };
	return Names[static_cast<uint8>(Configuration)];
}

const TCHAR* FApp::GetProjectName() { return *ProjectName(); }

const TCHAR* FApp::GetBuildVersion() { return BuildSettings::GetBuildVersion(); }

FString FApp::GetBranchName() { return BuildSettings::GetBranchName(); }

EBuildConfiguration FApp::GetBuildConfiguration() { return UE_BUILD_SHIPPING ? EBuildConfiguration::Shipping : EBuildConfiguration::Development; }

FGuid FApp::GetInstanceId()
{
	// Created once, so the id stays the same for the whole run.
	static const FGuid Id = FGuid::NewGuid();
	return Id;
}

FString FApp::GetGraphicsRHI() { return GraphicsRHI(); }

void FApp::SetGraphicsRHI(const FString& Name) { GraphicsRHI() = Name; }
