#pragma once

#include "ProgramProcess.h"

#include <gtest/gtest.h>

#include <filesystem>

/** A folder that several servers use one after the other. */
class FSavesOfServers : public testing::Test
{
public:
	virtual ~FSavesOfServers() override { std::filesystem::remove_all(Folder); }

	std::vector<std::string> With(std::vector<std::string> Arguments = {}) const
	{
		Arguments.push_back("-saveddir=" + Folder);
		return Arguments;
	}

	std::string GetSavePath(const std::string& Name) const { return Folder + "/SaveGames/server/" + Name + ".sav"; }

	const std::string Folder = FServerProcess::MakeFolder();
};
