#pragma once

#include "CoreMinimal.h"

/** Measures how loud other programs are, in the way of one platform. */
class AudioMeterImpl
{
public:
	virtual ~AudioMeterImpl() = default;

	virtual void StartMetering() = 0;
	virtual void StopMetering() = 0;

	/**
	 * Returns the highest level since the last call, from 0 to 1. Runs on a background thread.
	 * A process selector of 1 means only programs for voice chat, and 2 means all programs.
	 */
	virtual float GetPeak( int32 processSelector, bool includeMicrophone, float deltaSeconds ) = 0;
};

/** Stands in where the platform has no meter. It hears only silence. */
class AudioMeterNullImpl : public AudioMeterImpl
{
public:
	void StartMetering() override {}
	void StopMetering() override {}
	float GetPeak( int32 processSelector, bool includeMicrophone, float deltaSeconds ) override { return 0.f; }
};
